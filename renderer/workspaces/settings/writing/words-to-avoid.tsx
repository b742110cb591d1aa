import type { WritingLexicon } from '../../../../shared/lint/index.ts'
import { Button, CheckboxInput } from '../../../kit/index.ts'
import { quillVane, StatusMessage, useAction, useRead, useTranslation } from '../../../shell/index.ts'
import { WordList } from './word-list.tsx'

/** The words that an author would rather do without: the shipped ones, each with its switch, and their own. */
export function NegativeWordListSettings() {
  const { t } = useTranslation()
  const {
    value: lexicon,
    error,
    refresh,
    patch,
  } = useRead('words to avoid', () => quillVane.listNegativeWords(), {
    shows: ['style'],
  })
  const saving = useAction(async (change: Promise<WritingLexicon>) => {
    const changed = await change
    patch(() => changed)
    return true
  }, 'common.saveFailed')
  if (!lexicon) {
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
  return (
    <>
      {saving.error && <StatusMessage tone="error">{saving.error}</StatusMessage>}
      <ul
        aria-label={t('textLint.avoid.shipped')}
        className="grid grid-cols-1 gap-x-6 gap-y-1 border-t border-(--color-border) py-3 @min-[520px]:grid-cols-2"
      >
        {lexicon.seeds.map(({ word, enabled }) => (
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
