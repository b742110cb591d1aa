import { cn, type MessageKey, useTranslation } from '../../../shell/index.ts'

export interface Fact {
  labelKey: MessageKey
  value: string | readonly string[]
  /** What stood there, where there was something. */
  before?: string | readonly string[] | undefined
  /** In an order that matters. */
  isOrdered?: true
}

/** What a plan says of one thing after the other; what it doesn't speak of is left out. */
export function Facts({ facts, className }: { facts: readonly Fact[]; className?: string }) {
  const { t, lang } = useTranslation()
  const said = facts.filter(({ value, before = '' }) => value.length > 0 || before.length > 0)
  if (!said.length) return null
  return (
    <dl
      className={cn(
        'grid grid-cols-[minmax(4rem,auto)_1fr] gap-x-4 gap-y-1 text-(length:--text-supporting-size)',
        className,
      )}
    >
      {said.map(({ labelKey, value, before = '', isOrdered }) => (
        <div key={labelKey} className="contents">
          <dt lang={lang} className="text-(--color-text-secondary)">
            {t(labelKey)}
          </dt>
          <dd className="min-w-0 wrap-anywhere">
            {before.length > 0 && String(before) !== String(value) && (
              <del className="block text-(--color-text-secondary)">{inOneLine(before)}</del>
            )}
            {isOrdered && typeof value !== 'string' ? (
              <ol className="list-decimal ps-4">
                {value.map((entry, index) => (
                  // Two beats may read alike.
                  <li key={`${index}:${entry}`}>{entry}</li>
                ))}
              </ol>
            ) : (
              inOneLine(value)
            )}
          </dd>
        </div>
      ))}
    </dl>
  )

  function inOneLine(text: string | readonly string[]): string {
    return typeof text === 'string' ? text : text.join(t('ai.assistant.ask.separator'))
  }
}
