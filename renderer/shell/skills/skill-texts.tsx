/*
 * Shows the text of a skill with its references as a list of disclosures below it. The shared
 * state is the name of the open reference: the main text, the disclosures and the texts inside
 * them all set it, so opening one closes the one before. The list can be used alone and then keeps
 * that name itself.
 */
import { Layers } from 'lucide-react'
import { useId, useState } from 'react'
import type { SkillDetail, SkillReferenceText } from '../../../shared/skills/index.ts'
import { Icon } from '../../kit/index.ts'
import { useTranslation } from '../i18n/use-translation.ts'
import { ReferenceDisclosure } from './reference-disclosure.tsx'
import { SkillMarkdown } from './skill-markdown.tsx'

/** What a skill tells the assistant, to be read: its text, and below it what is loaded only when it is needed. */
export function SkillTexts({ bodyMarkdown, references }: Pick<SkillDetail, 'bodyMarkdown' | 'references'>) {
  // Kept here rather than in the list, so that the main text can open a reference too: it gets the
  // setter, the list gets the whole pair.
  const open = useState<string>()
  return (
    <div className="flex min-w-0 flex-col gap-6 wrap-anywhere select-text">
      <div>
        <SkillMarkdown content={bodyMarkdown} idPrefix={`${useId()}-`} onOpenReference={open[1]} />
      </div>
      <SkillReferencesView references={references} open={open} />
    </div>
  )
}

/**
 * The shape of what `useState` returns, so that a caller can hand its own state over as it is.
 */
type OpenName = readonly [name: string | undefined, setName: (name: string | undefined) => void]

interface SkillReferencesViewProps {
  references: readonly SkillReferenceText[]
  /** For whoever opens one from outside. */
  open?: OpenName
}

export function SkillReferencesView({ references, open }: SkillReferencesViewProps) {
  const { t } = useTranslation()
  const id = useId()
  // Made even when `open` is given, because hooks must run alike in each render; it then stays
  // undefined.
  const own = useState<string>()
  const [openName, setOpenName] = open ?? own
  // Stands after the hooks, so that their number is the same with and without references.
  if (references.length === 0) return null
  return (
    <section>
      <ReferencesHeader note={t('settings.skills.references.viewHint')} />
      <ul className="mt-2">
        {references.map((reference) => {
          // The name is the key, the mark of the open one and part of the id prefix, so it has to
          // be unique within a skill. Toggling the open reference sets undefined, which closes it;
          // toggling another puts its name in place.
          const { name, bodyMarkdown } = reference
          return (
            <ReferenceDisclosure
              key={name}
              reference={reference}
              isOpen={name === openName}
              onToggle={() => setOpenName(name === openName ? undefined : name)}
            >
              <SkillMarkdown
                content={bodyMarkdown}
                idPrefix={`${id}-${name}-`}
                onOpenReference={setOpenName}
              />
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
      <span className="text-(length:--text-supporting-size) text-(--color-text-secondary)">{note}</span>
    </div>
  )
}
