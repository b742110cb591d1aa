import { memo } from 'react'
import type { TextItem } from '../../../../shared/assistant/turn/index.ts'
import { WITHHELD_NOTICE } from '../../../../shared/research/index.ts'
import {
  displayAssistantText,
  GrowingMarkdown,
  type Translate,
  useTranslation,
} from '../../../shell/index.ts'
import { useProgressiveStreamingText } from './reveal.ts'

/** What the author reads of a text, and takes along when they copy it. */
export const readableText = (text: string, t: Translate): string =>
  displayAssistantText(text, t('ai.assistant.artifact.internalAddress')).replaceAll(
    WITHHELD_NOTICE,
    t('ai.assistant.research.withheld'),
  )

/** One text of an answer, also while the model still writes it. */
export const AssistantText = memo(function AssistantText({ item: { id, text, phase } }: { item: TextItem }) {
  const isFinal = phase === 'final'
  const { t } = useTranslation()
  const shown = readableText(useProgressiveStreamingText(text, !isFinal), t)
  return (
    // Each paragraph is laid out for itself: a long answer would otherwise cost more with every line that it gets. And
    // dialogue keeps its lines.
    <div className="leading-[1.7] select-text *:contain-content [&_p]:whitespace-pre-line">
      <GrowingMarkdown content={shown} isFinal={isFinal} idPrefix={`${id}-`} />
    </div>
  )
})
