/*
 * Shows a turn's reasoning inside a disclosure whose label says that it is still coming or how
 * long it took. A missing endedAt means it is still coming, and the same test decides whether the
 * text follows its own end from the start.
 */
import { Lightbulb } from 'lucide-react'
import { useLayoutEffect, useRef } from 'react'
import type { ReasoningItem } from '../../../../shared/assistant/turn/index.ts'
import { Icon } from '../../../kit/index.ts'
import { useTranslation } from '../../../shell/index.ts'
import { Disclosure } from '../disclosure.tsx'

/** What the model thought, for whoever wants to know. */
export function AiAssistantReasoning({ item: { text, startedAt, endedAt } }: { item: ReasoningItem }) {
  const { t } = useTranslation()
  // Whole seconds, and at least one: 400 ms reads as 1, 2600 ms as 3.
  const label =
    endedAt === undefined
      ? t('ai.assistant.reasoning.streaming')
      : t('ai.assistant.reasoning.duration', { count: Math.max(1, Math.round((endedAt - startedAt) / 1000)) })
  return (
    <Disclosure icon={<Icon icon={Lightbulb} size="sm" className="shrink-0" />} label={label}>
      <Thoughts text={text} isLive={endedAt === undefined} />
    </Disclosure>
  )
}

/** So near to the end, somebody reads on as it comes. */
const END_PX = 32

function Thoughts({ text, isLive }: { text: string; isLive: boolean }) {
  const { t } = useTranslation()
  const region = useRef<HTMLDivElement>(null)
  // A ref, because nothing has to be drawn anew when it changes. Thoughts that have ended start
  // unfollowed, at their top.
  const isFollowed = useRef(isLive)
  // A layout effect moves the text before the browser paints, so the old position is not seen
  // first.
  useLayoutEffect(() => {
    if (isFollowed.current && region.current) region.current.scrollTop = region.current.scrollHeight
  }, [text])
  return (
    <div
      ref={region}
      // It scrolls with the arrow keys.
      tabIndex={0}
      role="region"
      aria-label={t('ai.assistant.reasoning.title')}
      onScroll={({ currentTarget: { scrollHeight, clientHeight, scrollTop } }) => {
        // With 1000 px of text, 300 of them visible and scrollTop at 680, 20 are left and it
        // follows; at 600, 100 are left and the reader stays where they are.
        isFollowed.current = scrollHeight - clientHeight - scrollTop < END_PX
      }}
      className="mt-1 max-h-[30vh] overflow-y-auto ps-5 text-(length:--text-supporting-size) leading-5 whitespace-pre-wrap text-(--color-text-secondary)"
    >
      {text}
    </div>
  )
}
