/*
 * Edits the list of references of a skill in the making, without holding the list or the open
 * entry itself: both belong to the parent and go back through `onChange` and `onOpen`. Entries are
 * known by their place, which links an entry with its faults, its open state and its React key.
 * Whatever shifts the places must therefore also see to the open one. The button for adding
 * disappears once `MAX_SKILL_REFERENCES` is reached.
 */
import { Plus, Trash2 } from 'lucide-react'
import { MAX_SKILL_REFERENCES, type SkillReferenceText } from '../../../../shared/skills/index.ts'
import { Button, TextInput } from '../../../kit/index.ts'
import { Textarea, useTranslation } from '../../../shell/index.ts'
import { ReferenceDisclosure, ReferencesHeader } from '../../../skills/index.ts'
import { markOfName, type TextFaults } from '../texts/check-texts.ts'
import type { SkillTextPart } from '../texts/skill-fields.ts'

interface SkillReferencesEditorProps {
  value: readonly SkillReferenceText[]
  /** By place. */
  faults: readonly TextFaults[]
  /**
   * Is -1 when all are closed, which equals no place in the list.
   */
  openPlace: number
  onOpen: (place: number) => void
  /**
   * Receives the whole list anew; `value` is never altered in place.
   */
  onChange: (value: SkillReferenceText[]) => void
}

/** The references of a skill that is yet to be made, one of them open. */
export function SkillReferencesEditor({
  value,
  faults,
  openPlace,
  onOpen,
  onChange,
}: SkillReferencesEditorProps) {
  const { t } = useTranslation()
  // Replaces one part of one entry: with three entries, a new name at place 1 copies that entry
  // and passes on those at 0 and 2 as the same objects.
  const change = (place: number, part: SkillTextPart, text: string) =>
    onChange(value.map((reference, at) => (at === place ? { ...reference, [part]: text } : reference)))
  return (
    <section>
      <div className="flex items-center justify-between gap-2">
        <ReferencesHeader note={t('settings.skills.references.editorHint')} />
        {value.length < MAX_SKILL_REFERENCES && (
          <Button
            variant="ghost"
            size="sm"
            icon={Plus}
            label={t('settings.skills.references.addAction')}
            className="-me-2 shrink-0"
            onClick={() => {
              onChange([...value, { name: '', description: '', bodyMarkdown: '' }])
              // Here `value` is still the list without the new entry, so its length is the new
              // entry's place: with two entries at 0 and 1, the added one opens at 2.
              onOpen(value.length)
            }}
          />
        )}
      </div>
      {value.length === 0 && (
        <p className="mt-2 rounded-(--radius-element) bg-(--color-background-muted) px-3 py-2 text-(length:--text-supporting-size) leading-5 text-(--color-text-secondary)">
          {t('settings.skills.references.empty')}
        </p>
      )}
      <ul className="mt-1">
        {value.map((reference, place) => {
          // Serves all three fields of an entry. The name field goes further: where there is no
          // fault, it falls back on `markOfName`, which can speak up while the name is being
          // typed.
          const fieldOf = (part: SkillTextPart) => {
            // Before the first attempt to create, the list of faults is empty whatever the number
            // of references, hence the optional access.
            const fault = faults[place]?.[part]
            return {
              width: '100%',
              value: reference[part],
              status: fault && { type: 'error' as const, message: t(fault) },
              onChange: (text: string) => change(place, part, text),
            }
          }
          return (
            <ReferenceDisclosure
              // By its place, since its name is being typed.
              key={place}
              reference={reference}
              isOpen={place === openPlace}
              onToggle={() => onOpen(place === openPlace ? -1 : place)}
              action={
                <Button
                  variant="ghost"
                  size="sm"
                  isIconOnly
                  icon={Trash2}
                  label={t('settings.skills.references.remove')}
                  onClick={() => {
                    // Later entries move up by one: with place 1 of three removed, what was at 2
                    // is now at 1.
                    onChange(value.filter((_, at) => at !== place))
                    // Closes whatever is open, since after the shift the old place could belong to
                    // another entry.
                    onOpen(-1)
                  }}
                />
              }
            >
              <div className="flex flex-col gap-3">
                <TextInput
                  {...fieldOf('name')}
                  status={fieldOf('name').status ?? markOfName(reference.name)}
                  label={t('settings.skills.references.nameLabel')}
                  placeholder={t('settings.skills.references.namePlaceholder')}
                  className="[&_input]:font-(family-name:--font-family-code)"
                />
                <TextInput
                  {...fieldOf('description')}
                  label={t('settings.skills.references.descriptionLabel')}
                  placeholder={t('settings.skills.references.descriptionPlaceholder')}
                />
                <Textarea
                  {...fieldOf('bodyMarkdown')}
                  rows={6}
                  label={t('settings.skills.references.bodyLabel')}
                  placeholder={t('settings.skills.references.bodyPlaceholder')}
                />
              </div>
            </ReferenceDisclosure>
          )
        })}
      </ul>
    </section>
  )
}
