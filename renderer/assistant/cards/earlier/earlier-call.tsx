/*
 * Draws a stored call whose tool has no card of its own by rewriting it as an item of a current
 * tool. `EarlierCall` ties the row's action to the stored item; `CallOfToday` then parses the
 * result and tries one reading after another, from written text and changes to research and found
 * documents. The first that fits draws the row, so their order matters. What is left is shown as
 * looked-up facts if it succeeded and facts can be read from it, and as a generic row otherwise.
 */
import { type ReactNode, useContext } from 'react'
import { earlierTool } from '../../../../shared/assistant/earlier-tools.ts'
import type { ToolName, WorldChange } from '../../../../shared/assistant/index.ts'
import type { ToolItem } from '../../../../shared/assistant/turn/index.ts'
import { isRecord, parsedJson, parsedRecord } from '../../../../shared/json.ts'
import { GenericToolRenderer } from '../generic-tool.tsx'
import { draftKeyOf, hasFailed } from '../result.ts'
import { ToolActionContext } from '../tool-disclosure.tsx'
import { LookedUp } from '../world/looked-up.tsx'
import { type Told, worldChangesOf } from './changes.ts'
import { useFacts } from './facts.ts'
import { foundDocuments } from './found-documents.ts'
import { isToHelper, ToHelper } from './helpers.tsx'
import { HostedWriting } from './hosted-writing.tsx'
import { useNamedChange } from './names.ts'
import { PlannedEarlier } from './plan.tsx'
import { Researched, researchOf } from './research.tsx'
import { writtenTextOf } from './texts.ts'
import { UndoChapter, undoReceiptOf } from './undo-chapter.tsx'
import { UndoMemory } from './undo-memory.tsx'
import { WrittenText } from './written-text.tsx'

interface EarlierCallProps {
  item: ToolItem
  /** Draws a call of a tool that there is today. */
  draw: (item: ToolItem) => ReactNode
}

/**
 * What has no card of its own is told as a call of the tool that does its work today. Only the call itself knows where it
 * leads.
 */
export function EarlierCall({ item, draw }: EarlierCallProps) {
  // The cards below receive a rewritten item, with another tool name or id, so the provider
  // ignores what they pass and answers for the stored one.
  const actionOf = useContext(ToolActionContext)
  return (
    <ToolActionContext value={() => actionOf(item)}>
      <CallOfToday item={item} draw={draw} />
    </ToolActionContext>
  )
}

function CallOfToday({ item, draw }: EarlierCallProps) {
  const { toolName, argsText } = item
  // `value` keeps its shape, because a result can also be a list. `result` is the same as a
  // record, or empty where it is none.
  const value = parsedJson(item.resultPreview ?? '')
  const known = earlierTool(toolName)?.today
  const result = isRecord(value) ? value : {}
  // A refusal can be told by `success: false` or by a conflict. Both get `ok: false` in the
  // preview, so that `hasFailed` is asked about one form.
  const isRefused = result.success === false || result.status === 'conflict'
  const resultPreview = isRefused ? JSON.stringify({ ...result, ok: false }) : item.resultPreview
  const told: Told = { args: parsedRecord(argsText), result }
  // A successor from the table comes first, then a guess from the result, then the stored name.
  // The readings below still get the stored name, since they go by it.
  const today = { ...item, resultPreview, toolName: known ?? readerOf(toolName, value) ?? toolName }

  const written = writtenTextOf(toolName, told)
  if (written) {
    // A chapter can be taken back only after a completed call that was not refused and left a
    // receipt.
    const receipt = item.state === 'completed' && !isRefused ? undoReceiptOf(told) : undefined
    return (
      <WrittenText item={today} text={written}>
        {receipt && <UndoChapter receipt={receipt} />}
      </WrittenText>
    )
  }
  // Each change becomes a row of its own. The index is added to the id, as in `call-9:0` and
  // `call-9:1`, so that no two rows share one.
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
  if (isToHelper(toolName)) return <ToHelper item={today} told={told} />
  const research = researchOf(toolName, told)
  if (research) return <Researched item={today} research={research} draw={draw} />
  const found = foundDocuments(toolName, told)
  // `found` is spread last, so its members replace those of the stored item.
  if (found) return draw({ ...today, toolName: 'find_documents', ...found })
  if (item.state !== 'completed' || hasFailed(today)) return <GenericToolRenderer item={today} />
  return <ReadEarlier item={today} value={value} known={known} />
}

/**
 * `known` is only the successor from the table. A name guessed by `readerOf` is found in the item
 * alone.
 */
interface ReadEarlierProps {
  item: ToolItem
  value: unknown
  known: ToolName | undefined
}

const NOTHING = { groups: [], count: 0 }

/**
 * `useFacts` is a hook, and `CallOfToday` may return before it gets here, so this has to be a
 * separate component.
 */
function ReadEarlier({ item, value, known }: ReadEarlierProps) {
  // What tells of no event says that there is none.
  const hasNone = isRecord(value) && item.toolName === 'find_story_events'
  const facts = useFacts(value, known) ?? (hasNone ? NOTHING : undefined)
  return facts ? <LookedUp item={item} {...facts} /> : <GenericToolRenderer item={item} />
}

interface ChangedProps extends EarlierCallProps {
  told: Told
  change: WorldChange
}

/**
 * Calls differ in how many changes they have, so each gets a component of its own for the
 * `useNamedChange` hook. The result is rebuilt around the named change, and an approval gets the
 * same change in its preview, so that both tell the same.
 */
function Changed({ item, told, change, draw }: ChangedProps) {
  const named = useNamedChange(change, told)
  const { interaction } = item
  const { code, status } = told.result
  return draw({
    ...item,
    resultPreview: JSON.stringify({
      ok: !hasFailed(item),
      code,
      // A plotline that was proposed then waits no more.
      status: draftKeyOf(item) && status,
      change: named,
    }),
    ...(interaction?.kind === 'approval' && {
      interaction: { ...interaction, inputPreview: JSON.stringify({ target: { change: named } }) },
    }),
  })
}

/** Of some tools nobody knows the names any more: what they gave says which of today's does their work. */
function readerOf(toolName: string, value: unknown): ToolName | undefined {
  if (!isRecord(value)) return undefined
  // Being there is enough, whatever the value: `{ event: null }` leads to `find_story_events`.
  const [, tool] = READERS.find(([member]) => member in value) ?? []
  // An empty result has no member to go by, so a tool name containing `event` decides.
  return tool ?? (toolName.includes('event') ? 'find_story_events' : undefined)
}

/**
 * The order decides where several members are present: a result with both `timeline` and `event`
 * is read as plotlines.
 */
const READERS: readonly [member: string, tool: ToolName][] = [
  ['ledgerChanges', 'sync_chapter_story'],
  ['timeline', 'list_plotlines'],
  ['plotlines', 'list_plotlines'],
  ['event', 'find_story_events'],
  ['nodes', 'find_story_events'],
  ['assets', 'list_character_knowledge'],
]
