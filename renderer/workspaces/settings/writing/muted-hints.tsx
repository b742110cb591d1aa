/*
 * Lists the style profile entries that suppress a category or a term, for one novel or for the
 * global scope, and lets each be revoked. The list comes from useRead, while a row's button hands
 * its entry's id up to a separate useAction. One failure line above the rows serves both, and rows
 * that are already there stay in view beneath it.
 */
import { Undo2 } from 'lucide-react'
import type { StyleProfileEntry } from '../../../../shared/lint/index.ts'
import { Button } from '../../../kit/index.ts'
import {
  calendarParts,
  ErrorState,
  lintCategoryLabelKey,
  quillVane,
  StatusMessage,
  twoDigits,
  useAction,
  useRead,
  useTranslation,
} from '../../../shell/index.ts'
import { SettingsRow } from '../layout/settings-row.tsx'

/** The hints that an author wants to hear no more of, in one novel or else in all, each with the way back. */
export function MutedHintsSettings({ projectId }: { projectId?: string }) {
  const { t } = useTranslation()
  // The absence of projectId alone decides the scope. The id is also part of the read's key, so
  // that each novel's list is read under a key of its own.
  const scope = projectId === undefined ? 'global' : 'project'
  const {
    value: entries,
    error,
    refresh,
  } = useRead(
    `muted hints:${projectId ?? ''}`,
    () =>
      quillVane.listStyleProfileEntries({
        scope,
        projectId,
        kinds: ['category_suppression', 'term_suppression'],
      }),
    { shows: ['style'], projectId },
  )
  const revoking = useAction(
    (id: string) => quillVane.revokeStyleProfileEntry(id),
    'textLint.muted.revokeFailed',
  )
  // A failed revocation goes before a failed read. It also takes the retry away: refresh would
  // read the list again, not repeat the revocation.
  const failure = revoking.error ?? (error === undefined ? undefined : t('textLint.muted.loadFailed'))
  return (
    <>
      {failure && <ErrorState retry={revoking.error ? undefined : refresh}>{failure}</ErrorState>}
      {!entries && !failure && <StatusMessage tone="working">{t('common.loading')}</StatusMessage>}
      {entries?.length === 0 && (
        <p className="border-t border-(--color-border) py-3 text-(--color-text-secondary)">
          {t('textLint.muted.empty')}
        </p>
      )}
      {entries?.map((entry) => (
        <MutedHintRow key={entry.id} entry={entry} onRevoke={(id) => void revoking.run(id)} />
      ))}
    </>
  )
}

interface MutedHintRowProps {
  entry: StyleProfileEntry
  onRevoke: (id: string) => void
}

/**
 * The term itself is the label, or the kind where term is null. In that case the kind is left out
 * of the details, so as not to be said twice.
 */
function MutedHintRow({ entry, onRevoke }: MutedHintRowProps) {
  const { t } = useTranslation()
  const { id, term, category, source, createdAt } = entry
  const categoryKey = lintCategoryLabelKey(category)
  // A kind that this version does not know is called as it was when it was muted.
  const kind = categoryKey ? t(categoryKey) : (entry.label ?? category)
  const { year, month, day } = calendarParts(createdAt)
  // Parts that don't apply come out falsy and are filtered away before the join. With term null
  // and no source chapter, two are left, the sort of muting and the day; a term muted from a
  // chapter gives all four.
  const details = [
    t(term === null ? 'textLint.muted.kindCategory' : 'textLint.muted.kindTerm'),
    term !== null && kind,
    source?.chapterTitle && t('textLint.muted.fromChapter', { chapter: source.chapterTitle }),
    `${year}-${twoDigits(month)}-${twoDigits(day)}`,
  ]
  return (
    <SettingsRow
      label={term ?? kind}
      description={details.filter(Boolean).join(' · ')}
      control={
        // Around it, or the row would name the button after the hint.
        <div>
          <Button
            variant="ghost"
            size="sm"
            icon={Undo2}
            label={t('textLint.muted.revoke')}
            onClick={() => onRevoke(id)}
          />
        </div>
      }
    />
  )
}
