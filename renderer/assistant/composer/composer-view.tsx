import { ArrowUp, Square } from 'lucide-react'
import type { HTMLAttributes, ReactNode } from 'react'
import { Button } from '../../kit/index.ts'
import { useTranslation } from '../../shell/index.ts'

interface ComposerViewProps extends Pick<
  HTMLAttributes<HTMLDivElement>,
  'onDragOver' | 'onDragLeave' | 'onDrop'
> {
  /** What was handed over with the message. */
  strip: ReactNode
  field: ReactNode
  /** What the message is written with, from the left. */
  controls?: ReactNode
  /** How full the conversation is. */
  gauge?: ReactNode
  /** What the author has to know, below the text. */
  notice: ReactNode
  /** An answer is on its way: the button stops it. */
  isAnswering: boolean
  /** Nothing is there to be sent. */
  isEmpty: boolean
  /** Files are over it, and may be let go. */
  isDraggedOver: boolean
  onSubmit: () => void
  onStop: () => void
}

/** The frame around the message that the author writes. */
export function ComposerView({
  strip,
  field,
  controls,
  gauge,
  notice,
  isAnswering,
  isEmpty,
  isDraggedOver,
  onSubmit,
  onStop,
  ...dropTarget
}: ComposerViewProps) {
  const { t } = useTranslation()
  const button = { size: 'sm', isIconOnly: true } as const
  return (
    <div
      {...dropTarget}
      data-dragging-over={isDraggedOver || undefined}
      className="rounded-(--radius-chat) border border-(--color-border-emphasized) bg-(--color-background-surface) p-3 focus-within:border-(--color-accent) data-dragging-over:border-(--color-accent) data-dragging-over:bg-(--color-accent-muted)"
    >
      {strip}
      {field}
      <div role="status" className="text-(length:--text-supporting-size) text-(--color-text-secondary)">
        {notice}
      </div>
      <div className="-mx-1 mt-2 -mb-1 flex items-center gap-0.5">
        {controls}
        <span className="grow" />
        {gauge}
        {isAnswering ? (
          <Button
            {...button}
            icon={<Square className="size-3 fill-current" />}
            label={t('ai.assistant.composer.stop')}
            onClick={onStop}
          />
        ) : (
          <Button
            {...button}
            variant="primary"
            icon={ArrowUp}
            label={t('ai.assistant.composer.send')}
            isDisabled={isEmpty}
            onClick={onSubmit}
          />
        )}
      </div>
    </div>
  )
}
