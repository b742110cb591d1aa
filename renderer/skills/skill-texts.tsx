/*
 * Renders the main text of a skill and, if it has references, a list of them that unfold in place.
 * One state value holds the name of the open reference; the row buttons and the links inside any
 * of the texts all write to it. A link in one reference can therefore close that one and open
 * another.
 */
import { Layers } from 'lucide-react'
import { useId, useState } from 'react'
import type { SkillDetail } from '../../shared/skills/index.ts'
import { Icon } from '../kit/index.ts'
import { useTranslation } from '../shell/index.ts'
import { ReferenceDisclosure } from './reference-disclosure.tsx'
import { SkillMarkdown } from './skill-markdown.tsx'

/** What a skill tells the assistant, to be read: its text, and below it what is loaded only when it is needed. */
export function SkillTexts({ bodyMarkdown, references }: Pick<SkillDetail, 'bodyMarkdown' | 'references'>) {
  const { t } = useTranslation()
  // Starts the id prefix of each text; references add their name to it, so the body and the
  // references have different prefixes on one page.
  const id = useId()
  // Holds one name, so opening a row closes the one before; undefined means all are closed. The
  // setter keeps its identity across renders, which SkillMarkdown needs to keep its link
  // component.
  const [openName, setOpenName] = useState<string>()
  return (
    <div className="flex max-w-180 min-w-0 flex-col gap-6 wrap-anywhere select-text">
      <div>
        <SkillMarkdown content={bodyMarkdown} idPrefix={`${id}-`} onOpenReference={setOpenName} />
      </div>
      {references.length > 0 && (
        <section>
          <ReferencesHeader note={t('settings.skills.references.viewHint')} />
          <ul className="mt-2">
            {references.map((reference) => (
              <ReferenceDisclosure
                key={reference.name}
                reference={reference}
                isOpen={reference.name === openName}
                onToggle={() => setOpenName(reference.name === openName ? undefined : reference.name)}
              >
                <SkillMarkdown
                  content={reference.bodyMarkdown}
                  idPrefix={`${id}-${reference.name}-`}
                  onOpenReference={setOpenName}
                />
              </ReferenceDisclosure>
            ))}
          </ul>
        </section>
      )}
    </div>
  )
}

export function ReferencesHeader({ note }: { note: string }) {
  const { t } = useTranslation()
  return (
    <div className="flex min-w-0 items-center gap-2">
      <Icon icon={Layers} color="secondary" className="shrink-0" />
      <span className="shrink-0 font-medium">{t('settings.skills.references.title')}</span>
      <span className="text-(length:--text-supporting-size) text-(--color-text-secondary)">{note}</span>
    </div>
  )
}
