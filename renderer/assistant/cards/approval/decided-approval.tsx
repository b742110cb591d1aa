/*
 * Shows an approval that no longer waits as a disclosure: the target's title, how it was decided,
 * and a note on failure or refusal. What was proposed is read again from the arguments of the call
 * and can be unfolded below.
 */
import { Check, X } from 'lucide-react'
import type { ToolItem } from '../../../../shared/assistant/turn/index.ts'
import { parsedRecord } from '../../../../shared/json.ts'
import { Icon } from '../../../kit/index.ts'
import { useTranslation } from '../../../shell/index.ts'
import { refusalWords } from '../author-words.ts'
import { toolFailureKey } from '../failures.ts'
import { hasFailed } from '../result.ts'
import { ToolDisclosure } from '../tool-disclosure.tsx'
import { ReviewInput, shownMembers } from './review-input.tsx'
import { targetOf } from './target.ts'

/** A change on which the author has decided, or whose run has ended before. */
export function DecidedApproval({ item }: { item: ToolItem }) {
  const { t } = useTranslation()
  const { interaction } = item
  if (interaction?.kind !== 'approval') return null
  // Three cases: true and false each get their mark, and undefined gets none. The test against
  // undefined below matters, as a plain truth test would also hide a no.
  const { approved } = interaction
  const isFailed = hasFailed(item)
  const { title } = targetOf(interaction)
  // Parsed from the text of the arguments; without members to show, the indented block is left
  // out.
  const input = parsedRecord(item.argsText)
  return (
    <ToolDisclosure
      item={item}
      label={title}
      hasFailed={isFailed}
      trailing={
        // A yes that came to nothing reads like none.
        approved !== undefined &&
        !isFailed && (
          <span className="flex shrink-0 items-center gap-1">
            <Icon icon={approved ? Check : X} size="sm" color={approved ? 'success' : 'error'} />
            {t(approved ? 'ai.assistant.approval.approved' : 'ai.assistant.approval.denied')}
          </span>
        )
      }
      note={isFailed ? t(toolFailureKey(item)) : refusalWords(t, item)}
    >
      {shownMembers(input).length > 0 && (
        <div className="mt-2 ps-5">
          <ReviewInput input={input} />
        </div>
      )}
    </ToolDisclosure>
  )
}
