import { Layers } from 'lucide-react'
import { useId, useState } from 'react'
import type { SkillDetail, SkillReferenceText } from '../../../shared/skills/index.ts'
import { Icon } from '../../kit/index.ts'
import { useTranslation } from '../i18n/use-translation.ts'
import { Markdown } from '../markdown/markdown.tsx'
import { ReferenceDisclosure } from './reference-disclosure.tsx'

/** What a skill tells the assistant, to be read: its text, and below it what is loaded only when it is needed. */
export function SkillTexts({ bodyMarkdown, references }: Pick<SkillDetail, 'bodyMarkdown' | 'references'>) {
  return (
    <div className="flex min-w-0 flex-col gap-6 wrap-anywhere select-text">
      <div>
        <Markdown content={bodyMarkdown} idPrefix={`${useId()}-`} />
      </div>
      <SkillReferencesView references={references} />
    </div>
  )
}

interface SkillReferencesViewProps {
  references: readonly SkillReferenceText[]
  /** Shows the texts as they were written. */
  raw?: boolean
}

export function SkillReferencesView({ references, raw = false }: SkillReferencesViewProps) {
  const { t } = useTranslation()
  const id = useId()
  const [openName, setOpenName] = useState<string>()
  if (references.length === 0) return null
  return (
    <section>
      <ReferencesHeader note={t('settings.skills.references.viewHint')} />
      <ul className="mt-2">
        {references.map((reference) => {
          const { name, bodyMarkdown } = reference
          return (
            <ReferenceDisclosure
              key={name}
              reference={reference}
              isOpen={name === openName}
              onToggle={() => setOpenName(name === openName ? undefined : name)}
            >
              {raw ? (
                <pre className="max-h-80 overflow-y-auto font-mono whitespace-pre-wrap">{bodyMarkdown}</pre>
              ) : (
                <Markdown content={bodyMarkdown} idPrefix={`${id}-${name}-`} />
              )}
            </ReferenceDisclosure>
          )
        })}
      </ul>
    </section>
  )
}

export function ReferencesHeader({ note }: { note: string }) {
  const { t } = useTranslation()
  return (
    <div className="flex min-w-0 items-center gap-2">
      <Icon icon={Layers} color="secondary" className="shrink-0" />
      <span className="shrink-0 font-medium">{t('settings.skills.references.title')}</span>
      <span className="text-sm text-(--color-text-secondary)">{note}</span>
    </div>
  )
}
