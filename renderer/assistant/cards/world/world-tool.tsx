/*
 * Shows how a change of the world ended, with its content behind the row. changeOf supplies the
 * content and outcomeOf the result, and together they choose title, sign and note. Proposals
 * branch off to ProposalCard.
 */
import { Check, CircleAlert, type LucideIcon, X } from 'lucide-react'
import type { ToolItem } from '../../../../shared/assistant/turn/index.ts'
import { parsedRecord } from '../../../../shared/json.ts'
import type { IconColor } from '../../../kit/index.ts'
import { useTranslation } from '../../../shell/index.ts'
import { refusalWords } from '../author-words.ts'
import { Titled } from '../documents/index.ts'
import { toolFailureKey } from '../failures.ts'
import { toolLabelKey } from '../registry.ts'
import { draftKeyOf, hasFailed, isProposal, textOf } from '../result.ts'
import { ToolDisclosure } from '../tool-disclosure.tsx'
import { ChangeContent } from './change-content.tsx'
import { type ChangeOutcome, changeOf, changeTitleKey } from './change-texts.ts'
import { namesOf } from './names-of.ts'
import { ProposalCard } from './proposal-card.tsx'

/**
 * The outcome 'proposed' has no sign. WorldToolRenderer takes the missing sign as the cue to show
 * the stage of the call instead.
 */
const SIGNS: Partial<Record<ChangeOutcome, { icon: LucideIcon; color: IconColor }>> = {
  done: { icon: Check, color: 'success' },
  refused: { icon: X, color: 'secondary' },
  failed: { icon: CircleAlert, color: 'error' },
}

/** What became of a change, and behind it what it was. */
export function WorldToolRenderer({ item }: { item: ToolItem }) {
  const { t } = useTranslation()
  const change = changeOf(item)
  const outcome = outcomeOf(item)
  if (isProposal(item)) return <ProposalCard item={item} />
  const sign = SIGNS[outcome]
  const draftKey = outcome === 'proposed' ? draftKeyOf(item) : undefined
  // A name is looked for only when there is no change to make a title from, and only for calls
  // that are done or left a draft. Others keep the usual label.
  const called = (outcome === 'done' || draftKey) && !change ? nameIn(item) : undefined
  return (
    <ToolDisclosure
      item={item}
      hasFailed={false}
      label={
        change ? (
          <Titled
            textKey={changeTitleKey(change, outcome)}
            document={{ kind: undefined, title: namesOf(t, change) }}
          />
        ) : (
          called && `${t(toolLabelKey(item.toolName))} · ${called}`
        )
      }
      sign={sign}
      hasStage={!sign}
      trailing={draftKey && t(draftKey)}
      note={outcome === 'failed' ? t(toolFailureKey(item)) : refusalWords(t, item)}
    >
      {change && (
        <div className="mt-2 flex flex-col gap-3 ps-5">
          <ChangeContent change={change} />
        </div>
      )}
    </ToolDisclosure>
  )
}

/** Earlier versions kept no more of a change than what it was called. */
function nameIn({ argsText, resultPreview }: ToolItem): string | undefined {
  const { displayName, name } = parsedRecord(argsText)
  // The title in the result goes before the arguments, and empty texts are skipped: no title, an
  // empty displayName and the name 'Mira' give 'Mira'.
  return [parsedRecord(resultPreview).title, displayName, name].map(textOf).find(Boolean)
}

function outcomeOf(item: ToolItem): ChangeOutcome {
  const { state, interaction } = item
  // Asked first, so a refused call counts as refused even if it is also marked as failed.
  if (interaction?.kind === 'approval' && interaction.approved === false) return 'refused'
  if (hasFailed(item)) return 'failed'
  // Completing the call is not enough: as long as draftKeyOf finds a key, the change counts as
  // proposed.
  return state === 'completed' && !draftKeyOf(item) ? 'done' : 'proposed'
}
