import { Plus } from 'lucide-react'
import { type FormEvent, useState } from 'react'
import { CUSTOM_BANNED_WORD_LENGTH } from '../../../../shared/preferences/index.ts'
import { Button, Token } from '../../../kit/index.ts'
import { RequiredInput, useTranslation } from '../../../shell/index.ts'
import { SettingsRow } from '../layout/settings-row.tsx'

interface WordListProps {
  label: string
  description: string
  words: readonly string[]
  isBusy?: boolean
  isFull?: boolean
  /** What there is to say in the place of an empty list. */
  emptyText: string
  /** False when the word is not in the list: it stays in its field. */
  onAdd: (word: string) => boolean | Promise<boolean>
  onRemove: (word: string) => void
}

/** The author's own words, with a field for the next one. */
export function WordList(props: WordListProps) {
  const { label, description, words, isBusy = false, isFull = false, emptyText, onAdd, onRemove } = props
  const { t } = useTranslation()
  const [draft, setDraft] = useState('')
  const word = draft.trim()
  const add = async (event: FormEvent) => {
    event.preventDefault()
    if (isFull || isBusy) return
    // The author may go on with the next one at once.
    setDraft('')
    if (!(await onAdd(word))) setDraft((typed) => typed || word)
  }
  return (
    <>
      <SettingsRow
        label={label}
        description={description}
        control={
          <form className="flex items-start gap-2" onSubmit={(event) => void add(event)}>
            <RequiredInput
              label={t('textLint.words.add', { list: label })}
              isLabelHidden
              placeholder={t('textLint.words.placeholder')}
              maxLength={CUSTOM_BANNED_WORD_LENGTH}
              value={draft}
              onChange={setDraft}
            />
            <Button
              type="submit"
              icon={Plus}
              label={t('textLint.words.addButton')}
              isDisabled={isFull || isBusy}
            />
          </form>
        }
      />
      {words.length === 0 ? (
        <p className="pb-2 text-(--color-text-secondary)">{emptyText}</p>
      ) : (
        <ul className="flex flex-wrap gap-1.5 pb-2">
          {words.map((listed) => (
            <li key={listed}>
              <Token label={listed} isDisabled={isBusy} onRemove={() => onRemove(listed)} />
            </li>
          ))}
        </ul>
      )}
    </>
  )
}
