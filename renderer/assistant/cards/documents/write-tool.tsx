import { Check, CircleAlert, type LucideIcon, X } from 'lucide-react'
import type { ToolItem } from '../../../../shared/assistant/turn/index.ts'
import type { IconColor } from '../../../kit/index.ts'
import { type MessageKey, useTranslation } from '../../../shell/index.ts'
import { toolFailureKey } from '../failures.ts'
import { readingPlaceOf } from '../reading-places.ts'
import { hasFailed, recordOf } from '../result.ts'
import { ChapterToolReview } from '../reviews/index.ts'
import { ToolDisclosure } from '../tool-disclosure.tsx'
import { documentOf } from './called-document.ts'
import { StreamedText } from './streamed-text.tsx'
import { Titled } from './titled.tsx'

interface Outcome {
  textKey: MessageKey
  sign?: { icon: LucideIcon; color: IconColor }
}

const CHANGED: Outcome = {
  textKey: 'ai.assistant.document.changed',
  sign: { icon: Check, color: 'success' },
}
const UNCHANGED: Outcome = { textKey: 'ai.assistant.document.same' }
const REFUSED: Outcome = {
  textKey: 'ai.assistant.document.refused',
  sign: { icon: X, color: 'secondary' },
}
const FAILED: Outcome = {
  textKey: 'ai.assistant.document.failed',
  sign: { icon: CircleAlert, color: 'error' },
}

/** A change of one of the author's texts, from the first word of it to what became of it. */
export function DocumentWriteRenderer({ item }: { item: ToolItem }) {
  const { t } = useTranslation()
  const { state, interaction } = item
  const outcome = outcomeOf(item)
  const { isWhole, top } = readingPlaceOf(item.id)
  const reason = interaction?.kind === 'approval' && interaction.reason
  return (
    <ToolDisclosure
      item={item}
      hasFailed={false}
      label={
        <Titled textKey={outcome?.textKey ?? 'ai.assistant.document.change'} document={documentOf(item)} />
      }
      sign={outcome?.sign}
      hasStage={!outcome}
      note={
        outcome === FAILED ? t(toolFailureKey(item)) : reason && t('ai.assistant.quoted', { text: reason })
      }
      // Whoever was reading the change when it was decided reads on.
      defaultOpen={state === 'receiving_input' || Boolean(isWhole ?? top)}
    >
      {outcome !== FAILED && state !== 'unexecuted' && (
        <div className="mt-2 flex flex-col gap-3 ps-5">
          {state === 'receiving_input' ? <StreamedText item={item} /> : <ChapterToolReview item={item} />}
        </div>
      )}
    </ToolDisclosure>
  )
}

/** Undefined while it is open, and for a call whose run has ended before it was done. */
function outcomeOf(item: ToolItem): Outcome | undefined {
  const { state, interaction } = item
  if (interaction?.kind === 'approval' && interaction.approved === false) return REFUSED
  if (hasFailed(item)) return FAILED
  if (state !== 'completed') return undefined
  return recordOf(item.resultPreview).changed === false ? UNCHANGED : CHANGED
}
