import { memo } from 'react'
import type { TextItem } from '../../../../shared/assistant/turn/index.ts'
import { cn } from '../../../shell/index.ts'
import { GrowingMarkdown } from '../markdown/index.ts'
import { useProgressiveStreamingText } from './reveal.ts'

/** What the assistant says, without a frame: the page is its paper. */
export const AGENT_PROSE_CLASS = 'max-w-full leading-[1.7] select-text'

/** One text of an answer; while the model still writes it, it is paler. */
export const AssistantText = memo(function AssistantText({ item: { text, phase } }: { item: TextItem }) {
  const isFinal = phase === 'final'
  const shown = useProgressiveStreamingText(text, !isFinal)
  return (
    <div className={cn(AGENT_PROSE_CLASS, !isFinal && 'text-(--color-text-secondary)')}>
      <GrowingMarkdown content={shown} isFinal={isFinal} />
    </div>
  )
})
