/*
 * Shows the shipped words to avoid as checkboxes and the author's own as an editable list, both
 * from one lexicon. A second read collects the languages of the novels, which together with the
 * interface language choose the shipped words to show. Every change runs through one action, whose
 * resulting lexicon replaces the one on screen, and both lists are disabled while it is pending.
 */
import type { WritingLexicon } from '../../../../shared/lint/index.ts'
import { Button, CheckboxInput } from '../../../kit/index.ts'
import { quillVane, StatusMessage, useAction, useRead, useTranslation } from '../../../shell/index.ts'
import { WordList } from './word-list.tsx'

const readLanguages = async () => (await quillVane.listProjects()).map(({ language }) => language)

/** The shipped words are Chinese and English. */
const languageOf = (word: string) => (/\p{Script=Han}/u.test(word) ? 'zh-CN' : 'en-US')

/** The words that an author would rather do without: the shipped ones of the languages they write in, each with its switch, and their own. */
export function NegativeWordListSettings() {
  const { t, lang } = useTranslation()
  const {
    value: lexicon,
    error,
    refresh,
    patch,
  } = useRead('words to avoid', () => quillVane.listNegativeWords(), {
    shows: ['style'],
  })
  const novels = useRead('languages of all novels', readLanguages, { shows: ['novels'] })
  // Takes a request that is already under way, so that one pending state and one error serve all
  // three kinds of change. The true marks success: onAdd turns a missing result into false, which
  // puts the word back in its field.
  const saving = useAction(async (change: Promise<WritingLexicon>) => {
    const changed = await change
    patch(() => changed)
    return true
  }, 'common.saveFailed')
  // The lexicon is needed, the languages are not: if reading the novels fails, the waiting ends
  // and the interface language alone counts. Until then the list is held back, or shipped words
  // would join it late.
  const isWaiting = novels.value === undefined && novels.error === undefined
  if (!lexicon || isWaiting) {
    if (error === undefined) return <StatusMessage tone="working">{t('common.loading')}</StatusMessage>
    const retry = (
      <Button variant="ghost" size="sm" label={t('common.retry')} onClick={() => void refresh()} />
    )
    return (
      <StatusMessage tone="error" action={retry}>
        {t('common.loadFailed')}
      </StatusMessage>
    )
  }
  // With en-US as the interface language and one vi-VN novel, the set holds both: "suddenly"
  // counts as en-US and stays, "突然" counts as zh-CN and is dropped.
  const written = new Set<string>([lang, ...(novels.value ?? [])])
  const shipped = lexicon.seeds.filter(({ word }) => written.has(languageOf(word)))
  return (
    <>
      {saving.error && <StatusMessage tone="error">{saving.error}</StatusMessage>}
      {shipped.length > 0 && (
        <ul
          aria-label={t('textLint.avoid.shipped')}
          className="grid grid-cols-1 gap-x-6 gap-y-1 border-t border-(--color-border) py-3 @min-[520px]:grid-cols-2"
        >
          {shipped.map(({ word, enabled }) => (
            <li key={word}>
              <CheckboxInput
                size="sm"
                label={word}
                value={enabled}
                isDisabled={saving.isPending}
                onChange={(isOn) => void saving.run(quillVane.setSeedWordEnabled(word, isOn))}
              />
            </li>
          ))}
        </ul>
      )}
      <WordList
        label={t('textLint.avoid.own')}
        description={t('textLint.avoid.ownDescription')}
        words={lexicon.userWords}
        isBusy={saving.isPending}
        emptyText={t('textLint.words.empty')}
        onAdd={async (word) => (await saving.run(quillVane.addUserNegativeWord(word))) ?? false}
        onRemove={(word) => void saving.run(quillVane.removeUserNegativeWord(word))}
      />
    </>
  )
}
