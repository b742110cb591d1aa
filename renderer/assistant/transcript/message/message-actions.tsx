import { Pencil } from 'lucide-react'
import { Button } from '../../../kit/index.ts'
import { cn, CopyButton, useTranslation } from '../../../shell/index.ts'

interface MessageActionsProps {
  text: string
  createdAt?: number
  /** Of the author's own messages, which stand at the other edge. */
  isUser?: boolean
  /** Otherwise they show on hover and focus. */
  alwaysVisible?: boolean
  onEdit?: () => void
}

/** When a message was said, and what can be done with it. */
export function MessageActions({ text, createdAt, isUser, alwaysVisible, onEdit }: MessageActionsProps) {
  const { t, lang } = useTranslation()
  const time = createdAt !== undefined && (
    <time
      dateTime={new Date(createdAt).toISOString()}
      className="px-1 text-(length:--text-supporting-size) text-(--color-text-secondary) tabular-nums"
    >
      {new Date(createdAt).toLocaleTimeString(lang, { hour: '2-digit', minute: '2-digit', hourCycle: 'h23' })}
    </time>
  )
  return (
    <div
      className={cn(
        'flex h-6 items-center transition-opacity duration-(--duration-fast)',
        isUser && 'self-end',
        !alwaysVisible &&
          'opacity-0 group-focus-within/message:opacity-100 group-hover/message:opacity-100 pointer-coarse:opacity-100',
      )}
    >
      {isUser && time}
      <CopyButton text={text} isIconOnly />
      {onEdit && (
        <Button
          variant="ghost"
          size="sm"
          isIconOnly
          icon={Pencil}
          label={t('ai.assistant.message.edit')}
          onClick={onEdit}
        />
      )}
      {!isUser && time}
    </div>
  )
}
