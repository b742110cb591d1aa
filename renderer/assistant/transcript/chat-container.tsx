import { ArrowDown } from 'lucide-react'
import type { ReactNode } from 'react'
import { useStickToBottom } from 'use-stick-to-bottom'
import { Button } from '../../kit/index.ts'
import { cn, useTranslation } from '../../shell/index.ts'
import { DisclosureInteractionContext } from './disclosure.tsx'

/**
 * Follows the end of the conversation, until the author looks at something else. Line by line, without a movement between
 * them: somebody may be writing beside it, and every frame of a movement is drawn for the whole window.
 */
export const useChatScroll = () => useStickToBottom({ resize: 'instant', initial: 'instant' })

interface ChatContainerProps {
  scroll: ReturnType<typeof useChatScroll>
  /** Somebody is still speaking: a screen reader waits until it can say the whole. */
  isBusy: boolean
  /** On a page of its own, in a column that can be read. */
  centered: boolean
  /** Beside the scrolled text. */
  aside?: ReactNode
  children: ReactNode
}

export function ChatContainer({ scroll, isBusy, centered, aside, children }: ChatContainerProps) {
  const { t } = useTranslation()
  const { scrollRef, contentRef, isAtBottom, scrollToBottom, stopScroll } = scroll
  return (
    <div data-centered={centered || undefined} className="relative min-h-0 grow">
      <div
        ref={scrollRef}
        role="log"
        aria-label={t('ai.assistant.transcript')}
        aria-busy={isBusy}
        className={cn(
          'absolute inset-0 overflow-y-auto',
          centered ? '[scrollbar-gutter:stable_both-edges]' : 'scroll-edge [scrollbar-gutter:stable]',
        )}
      >
        <div
          ref={contentRef}
          data-assistant-reading
          className={cn(
            'flex flex-col gap-1',
            // The scrollbar lies in the padding: what is said keeps the column of the composer.
            centered
              ? 'mx-auto max-w-[calc(860px-2*var(--scrollbar))] px-[calc(clamp(24px,10%+0.2*var(--scrollbar),80px)-var(--scrollbar))] py-6'
              : 'py-2 ps-4 pe-[calc(--spacing(4)-var(--scrollbar))]',
          )}
        >
          <DisclosureInteractionContext value={stopScroll}>{children}</DisclosureInteractionContext>
        </div>
      </div>
      {aside}
      <Button
        size="sm"
        isIconOnly
        icon={ArrowDown}
        label={t('ai.assistant.scrollToBottom')}
        onClick={() => void scrollToBottom('instant')}
        className={cn(
          'absolute start-1/2 bottom-2 -translate-x-1/2 rounded-full bg-(--color-background-popover) shadow-(--shadow-med) transition-opacity duration-(--duration-fast)',
          isAtBottom && 'invisible opacity-0',
        )}
      />
    </div>
  )
}
