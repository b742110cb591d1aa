import { Check, CircleAlert, type LucideIcon, X } from 'lucide-react'
import type { ToolItem } from '../../../../shared/assistant/turn/index.ts'
import { parsedRecord } from '../../../../shared/json.ts'
import { localWordCount } from '../../../../shared/text/index.ts'
import type { IconColor } from '../../../kit/index.ts'
import { useTranslation } from '../../../shell/index.ts'
import { refusalWords } from '../author-words.ts'
import { FailureDetails } from '../failure-details.tsx'
import { toolFailureKey } from '../failures.ts'
import { useNovelLength } from '../novel-language.tsx'
import { readingPlaceOf } from '../reading-places.ts'
import { toolLabelKey } from '../registry.ts'
import { draftKeyOf, hasFailed, recordsOf, textOf } from '../result.ts'
import { ChapterToolReview } from '../reviews/index.ts'
import { ToolDisclosure } from '../tool-disclosure.tsx'
import { ToolWarnings } from '../tool-warnings.tsx'
import { documentOf } from './called-document.ts'
import { ReviewAfterSettlement } from './review-after-settlement.tsx'
import { StreamedText } from './streamed-text.tsx'
import { Titled } from './titled.tsx'
import { type WriteOutcome, writeTextsOf } from './write-texts.ts'

const SIGNS: Partial<Record<WriteOutcome, { icon: LucideIcon; color: IconColor }>> = {
  changed: { icon: Check, color: 'success' },
  refused: { icon: X, color: 'secondary' },
  failed: { icon: CircleAlert, color: 'error' },
}

/** A change of one of the author's texts, from the first word of it to what became of it. */
export function DocumentWriteRenderer({ item }: { item: ToolItem }) {
  const { t } = useTranslation()
  const { state, interaction } = item
  const outcome = outcomeOf(item)
  const draftKey = draftKeyOf(item)
  const { isWhole, reading } = readingPlaceOf(item.id)
  const document = documentOf(item)
  const isIncomplete = !item.toolInstanceId && !interaction
  return (
    <ToolDisclosure
      item={item}
      hasFailed={false}
      label={
        // A settlement that was refused may not have said of which chapter.
        document.kind || document.title ? (
          <Titled textKey={writeTextsOf(item.toolName)[outcome ?? 'change']} document={document} />
        ) : (
          t(toolLabelKey(item.toolName))
        )
      }
      sign={outcome && SIGNS[outcome]}
      hasStage={!outcome}
      trailing={outcome === 'changed' ? <WhatWasWritten item={item} /> : !outcome && draftKey && t(draftKey)}
      note={
        outcome === 'failed'
          ? t(isIncomplete ? 'ai.assistant.tool.stage.interrupted' : toolFailureKey(item))
          : refusalWords(t, item)
      }
      // Whoever was reading the change when it was decided reads on.
      defaultOpen={state === 'receiving_input' || (isWhole ?? reading !== undefined)}
    >
      <div className="mt-2 flex flex-col gap-3 ps-5">
        {isIncomplete ? <StreamedText item={item} /> : <ChapterToolReview item={item} />}
        {outcome === 'failed' && <FailureDetails item={item} isReasonTold />}
        <ToolWarnings item={item} />
        <ReviewAfterSettlement item={item} />
      </div>
    </ToolDisclosure>
  )
}

interface WhatWasWrittenProps {
  item: ToolItem
  /** The text itself, where its tool didn't count it. */
  written?: string
}

/** How much a change was, and how long the text is now. */
export function WhatWasWritten({ item: { argsText, resultPreview }, written }: WhatWasWrittenProps) {
  const { t } = useTranslation()
  const length = useNovelLength()
  const { mode, ...args } = parsedRecord(argsText)
  const edits = recordsOf(args.edits)
  const { wordCount = written && localWordCount(written) } = parsedRecord(resultPreview)
  // What begins with the passage that it replaces was written behind it.
  const isAppended =
    mode === 'append' ||
    (edits.length > 0 &&
      edits.every(({ oldText, newText }) => {
        const [old, now] = [textOf(oldText), textOf(newText)]
        return old !== undefined && now !== undefined && now !== old && now.startsWith(old)
      }))
  const facts = [
    isAppended
      ? t('ai.assistant.document.appended')
      : edits.length > 0 && t('ai.assistant.document.edits', { count: edits.length }),
    typeof wordCount === 'number' && length(wordCount),
  ].filter(Boolean)
  return facts.length > 0 && <span className="shrink-0 tabular-nums">{facts.join(' · ')}</span>
}

/** Undefined while it is open, and for a call whose run has ended before it was done. */
function outcomeOf(item: ToolItem): WriteOutcome | undefined {
  const { state, interaction } = item
  if (interaction?.kind === 'approval' && interaction.approved === false) return 'refused'
  if (hasFailed(item)) return 'failed'
  if (state !== 'completed' || draftKeyOf(item)) return undefined
  return parsedRecord(item.resultPreview).changed === false ? 'same' : 'changed'
}
