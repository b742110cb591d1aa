import { Check, Copy, Pencil } from 'lucide-react'
import { useEffect, useRef, useState } from 'react'
import { Button, VisuallyHidden } from '../../../kit/index.ts'
import { cn, useTranslation } from '../../../shell/index.ts'

const SETTLE_MS = 2000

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
  const [outcome, setOutcome] = useState<'copied' | 'failed'>()
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined)
  useEffect(() => () => clearTimeout(timer.current), [])

  async function copy(): Promise<void> {
    const copied = await navigator.clipboard.writeText(text).then(
      () => true,
      () => false,
    )
    setOutcome(copied ? 'copied' : 'failed')
    clearTimeout(timer.current)
    timer.current = setTimeout(() => setOutcome(undefined), SETTLE_MS)
  }

  const button = { variant: 'ghost', size: 'sm', isIconOnly: true } as const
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
      <Button
        {...button}
        icon={outcome === 'copied' ? Check : Copy}
        label={t(outcome === 'copied' ? 'ai.assistant.message.copied' : 'ai.assistant.message.copy')}
        isDisabled={text === ''}
        onClick={() => void copy()}
      />
      {onEdit && <Button {...button} icon={Pencil} label={t('ai.assistant.message.edit')} onClick={onEdit} />}
      {!isUser && time}
      <span role="status">
        {outcome === 'failed' && (
          <span className="text-(length:--text-supporting-size) text-(--color-text-error)">
            {t('ai.assistant.message.copyFailed')}
          </span>
        )}
        {outcome === 'copied' && <VisuallyHidden>{t('ai.assistant.message.copied')}</VisuallyHidden>}
      </span>
    </div>
  )
}
