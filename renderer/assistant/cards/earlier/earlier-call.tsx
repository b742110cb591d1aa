import type { ReactNode } from 'react'
import { earlierTool } from '../../../../shared/assistant/earlier-tools.ts'
import type { WorldChange } from '../../../../shared/assistant/index.ts'
import type { ToolItem } from '../../../../shared/assistant/turn/index.ts'
import { isRecord, parsedJson, parsedRecord } from '../../../../shared/json.ts'
import { quillVane, useRead, useTranslation } from '../../../shell/index.ts'
import { GenericToolRenderer } from '../generic-tool.tsx'
import { hasFailed, textOf } from '../result.ts'
import { LookedUp } from '../world/looked-up.tsx'
import { type Told, worldChangesOf } from './changes.ts'
import { useFacts } from './facts.ts'
import { foundDocuments } from './found-documents.ts'
import { HostedWriting } from './hosted-writing.tsx'
import { PlannedEarlier } from './plan.tsx'
import { writtenTextOf } from './texts.ts'
import { UndoMemory } from './undo-memory.tsx'
import { WrittenText } from './written-text.tsx'

interface EarlierCallProps {
  item: ToolItem
  /** Draws a call of a tool that there is today. */
  draw: (item: ToolItem) => ReactNode
}

/** What has no card of its own is told as a call of the tool that does its work today. */
export function EarlierCall({ item, draw }: EarlierCallProps) {
  const factsOf = useFacts()
  const { toolName, argsText } = item
  const value = parsedJson(item.resultPreview ?? '')
  const result = isRecord(value) ? value : {}
  const isRefused = result.success === false || result.status === 'conflict'
  const resultPreview = isRefused ? JSON.stringify({ ...result, ok: false }) : item.resultPreview
  const told: Told = { args: parsedRecord(argsText), result }
  const today = { ...item, resultPreview, toolName: earlierTool(toolName)?.today ?? toolName }

  const written = writtenTextOf(toolName, told)
  if (written) return <WrittenText item={today} text={written} />
  const changes = worldChangesOf(toolName, told)
  if (changes.length > 0)
    return (
      <>
        {changes.map((change, index) => (
          <Changed
            key={index}
            item={{ ...today, id: `${item.id}:${index}` }}
            told={told}
            change={change}
            draw={draw}
          />
        ))}
        {toolName === 'upsert_memory' && <UndoMemory item={item} told={told} />}
      </>
    )
  if (toolName === 'write_chapter_plan') return <PlannedEarlier item={today} args={told.args} draw={draw} />
  if (toolName === 'launch_hosted_batch') return <HostedWriting item={today} told={told} />
  const research = researchOf(toolName, told)
  if (research) return draw({ ...today, argsText: JSON.stringify(research) })
  const found = foundDocuments(toolName, told)
  if (found) return draw({ ...today, toolName: 'find_documents', ...found })
  const facts = item.state === 'completed' && !hasFailed(today) && factsOf(value)
  if (facts) return <LookedUp item={today} {...facts} />
  return <GenericToolRenderer item={today} />
}

interface ChangedProps extends EarlierCallProps {
  told: Told
  change: WorldChange
}

/** Earlier calls named by its id what they changed. */
function Changed({ item, told: { args, result }, change, draw }: ChangedProps) {
  const { t } = useTranslation()
  const [thing] = change.things
  const assetId = textOf(args.assetId)
  const isNameless = thing?.name === ''
  const { value: asset } = useRead(`earlier-asset:${assetId}`, () => quillVane.getAsset({ id: assetId! }), {
    isEnabled: isNameless && assetId !== undefined,
  })
  const things = change.things.map((one) => ({
    ...one,
    name: one.name || (asset?.name ?? t('ai.assistant.artifact.assetTitle')),
  }))
  const named = { ...change, things }
  const { interaction } = item
  return draw({
    ...item,
    resultPreview: JSON.stringify({ ok: !hasFailed(item), code: result.code, change: named }),
    ...(interaction?.kind === 'approval' && {
      interaction: { ...interaction, inputPreview: JSON.stringify({ target: { change: named } }) },
    }),
  })
}

function researchOf(toolName: string, { args, result }: Told): object | undefined {
  const details = isRecord(result.details) ? result.details : result
  if (toolName === 'publish_deconstruction_result') {
    const report = isRecord(args.report) ? args.report : {}
    return { action: 'publish', title: textOf(details.title) ?? report.title }
  }
  if (toolName === 'write_deconstruction_template') return { action: 'publish', title: args.title }
  if (toolName !== 'update_story_blueprint') return undefined
  const blueprint = isRecord(result.blueprint) ? result.blueprint : {}
  return { title: textOf(blueprint.title) ?? args.title }
}
