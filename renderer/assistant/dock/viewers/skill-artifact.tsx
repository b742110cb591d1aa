import { useState } from 'react'
import { Button } from '../../../kit/index.ts'
import { Markdown, quillVane, toContentLocale, useRead, useTranslation } from '../../../shell/index.ts'
import type { ArtifactViewerProps } from '../../artifact-kinds.ts'
import { useCurrentTitle } from '../tabs/dock-store.ts'
import { ArtifactContent, ArtifactPage } from './artifact-page.tsx'

/** What a skill says, and its references one by one. */
export function SkillArtifact({ artifact, onClose }: ArtifactViewerProps) {
  const { id, title } = artifact
  const { t, lang } = useTranslation()
  const locale = toContentLocale(lang)
  const read = useRead(`dock-skill:${locale}:${id}`, () => quillVane.getAgentSkill({ id, locale }), {
    shows: ['skills'],
  })
  const [chosen, setChosen] = useState<string>()
  const name = read.value?.displayName ?? read.value?.name
  useCurrentTitle(artifact, name)
  return (
    <ArtifactPage label={name ?? title ?? t('ai.assistant.composer.refTypeSkill')} onClose={onClose}>
      <ArtifactContent read={read} goneKey="ai.assistant.artifact.gone">
        {({ description, bodyMarkdown, references }) => {
          const reference = references.find((one) => one.name === chosen)
          const texts = [undefined, ...references.map((one) => one.name)]
          return (
            <div className="mt-2 flex flex-col gap-4 select-text">
              <p className="wrap-anywhere text-(--color-text-secondary)">
                {(reference ?? { description }).description}
              </p>
              {references.length > 0 && (
                <nav
                  aria-label={t('ai.assistant.artifact.skillDocuments')}
                  className="-ms-2 flex flex-wrap gap-1"
                >
                  {texts.map((text) => (
                    <Button
                      key={text ?? ''}
                      size="sm"
                      variant={text === reference?.name ? 'secondary' : 'ghost'}
                      aria-current={text === reference?.name || undefined}
                      label={text ?? t('ai.assistant.document.kind.skill')}
                      onClick={() => setChosen(text)}
                    />
                  ))}
                </nav>
              )}
              <Markdown content={(reference ?? { bodyMarkdown }).bodyMarkdown} />
            </div>
          )
        }}
      </ArtifactContent>
    </ArtifactPage>
  )
}
