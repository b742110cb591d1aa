import { cn, type MessageKey, useTranslation } from '../../../shell/index.ts'
import type { ArtifactTabRef } from '../../artifact-kinds.ts'
import { ArtifactLink } from '../artifact-link.tsx'
import { useNovelLanguage } from '../novel-language.tsx'
import { countOf, textOf } from '../result.ts'

export interface StoryFact {
  /** What the author or their book says. */
  words: readonly unknown[]
  /** What the first of these words names. */
  artifact?: ArtifactTabRef
  /** What the program adds: since when, or who knows. */
  notes?: readonly (string | false | undefined)[]
}

export interface StoryFacts {
  labelKey: MessageKey
  facts: readonly StoryFact[]
  /** How many there are that the assistant was not shown. */
  more?: unknown
}

/** What the story record says, one kind after the other; a kind of which there is nothing is left out. */
export function StoryFactList({ groups }: { groups: readonly StoryFacts[] }) {
  const { t } = useTranslation()
  const lang = useNovelLanguage()
  const said = groups.filter(({ facts, more }) => facts.length > 0 || countOf(more) > 0)
  if (!said.length) return <p className="mt-2 ps-5">{t('ai.assistant.story.nothing')}</p>
  return (
    <dl className="mt-2 grid grid-cols-[minmax(4rem,auto)_1fr] gap-x-4 gap-y-2 ps-5 text-(length:--text-supporting-size)">
      {said.map(({ labelKey, facts, more }) => (
        <div key={labelKey} className="contents">
          <dt className="text-(--color-text-secondary)">{t(labelKey)}</dt>
          <dd className="flex min-w-0 flex-col gap-1 wrap-anywhere">
            {facts.map(({ words, artifact, notes = [] }, index) => {
              const noted = notes.filter(Boolean).join(' · ')
              const [first, ...others] = words.map(textOf).filter((text) => text !== undefined)
              return (
                // Two records may read alike.
                <p key={index}>
                  <span lang={lang} className="manuscript">
                    <ArtifactLink artifact={artifact}>{first}</ArtifactLink>
                    {others.map((text) => ` · ${text}`)}
                  </span>
                  {noted && (
                    <span
                      className={cn(
                        'inline-block text-(length:--text-supporting-size) text-(--color-text-secondary)',
                        first !== undefined && 'ms-2',
                      )}
                    >
                      {noted}
                    </span>
                  )}
                </p>
              )
            })}
            {countOf(more) > 0 && (
              <p className="text-(--color-text-secondary)">
                {t('ai.assistant.story.more', { count: countOf(more) })}
              </p>
            )}
          </dd>
        </div>
      ))}
    </dl>
  )
}
