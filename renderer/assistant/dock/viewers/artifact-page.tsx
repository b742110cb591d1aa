import { X } from 'lucide-react'
import { type ReactNode, useId } from 'react'
import { Button, Heading } from '../../../kit/index.ts'
import { cn, type MessageKey, type Read, useTranslation } from '../../../shell/index.ts'
import { NotRead } from '../not-read.tsx'

interface ArtifactPageProps {
  /** In the author's words; what the program says instead is a `label`. */
  title?: string
  label: string
  /** Of the author's words. */
  language?: string
  /** What can be done with it elsewhere. */
  actions?: ReactNode
  onClose: () => void
  children: ReactNode
}

/** Something that is read beside the conversation. */
export function ArtifactPage({ title, label, language, actions, onClose, children }: ArtifactPageProps) {
  const { t, lang } = useTranslation()
  const id = useId()
  return (
    <div
      role="region"
      aria-labelledby={id}
      tabIndex={0}
      className="min-h-0 grow overflow-y-auto ps-6 pe-3 pt-5 pb-8 [scrollbar-gutter:stable] -outline-offset-2"
    >
      <header className="flex items-center gap-0.5">
        <Heading
          level={2}
          id={id}
          lang={title ? language : lang}
          className={cn('min-w-0 grow truncate', title && 'manuscript')}
        >
          {title || label}
        </Heading>
        {actions}
        <Button
          variant="ghost"
          size="sm"
          isIconOnly
          icon={X}
          label={t('ai.assistant.artifact.close')}
          onClick={onClose}
        />
      </header>
      {children}
    </div>
  )
}

interface ArtifactContentProps<Value> {
  read: Pick<Read<Value | null>, 'value' | 'error' | 'refresh'>
  /** It is there no more. */
  goneKey: MessageKey
  children: (value: Value) => ReactNode
}

/** What was read, or why there is nothing to see. What was there once stays while it is read again. */
export function ArtifactContent<Value>({ read, goneKey, children }: ArtifactContentProps<Value>) {
  const { t } = useTranslation()
  const { value, error, refresh } = read
  if (value) return children(value)
  return (
    <div className="mt-5">
      {value === null ? <p role="status">{t(goneKey)}</p> : <NotRead error={error} refresh={refresh} />}
    </div>
  )
}

/** Small facts below a title. Each of their texts may stand in the middle of a line, and so begins in lower case. */
export function ArtifactFacts({ facts }: { facts: readonly (string | undefined | false)[] }) {
  return (
    <p className="text-(length:--text-supporting-size) leading-5 text-(--color-text-secondary) tabular-nums first-letter:uppercase">
      {facts.filter(Boolean).join(' · ')}
    </p>
  )
}
