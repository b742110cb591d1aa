import { useState } from 'react'
import type { ReferenceDeletionImpact, ReferenceSourceSummary } from '../../../../shared/research/index.ts'
import { CheckboxInput } from '../../../kit/index.ts'
import { ConfirmDialog, quillVane, useAction, useRead, useTranslation } from '../../../shell/index.ts'
import { dropUnsavedNotes, unsavedNotes } from '../report/notes/unsaved-notes.ts'

interface SourceDeletionProps {
  source: ReferenceSourceSummary
  onDone: () => void
  onCancel: () => void
}

/** Asks before a book goes, and says what was made of it. */
export function SourceDeletion({ source: { id: sourceId, title }, onDone, onCancel }: SourceDeletionProps) {
  const { t } = useTranslation()
  const [deleteReports, setDeleteReports] = useState(false)
  const readImpact = () => quillVane.getReferenceDeleteImpact({ sourceId })
  const { value: impact, error, isLoading } = useRead(`reference-deletion:${sourceId}`, readImpact)
  const deletion = useAction(async () => {
    try {
      await quillVane.deleteReferenceSource({ sourceId, deleteReports })
    } catch (failure) {
      // Where a run has not ended in time nobody reads the book any more, and the next start clears the rest.
      const left = await readImpact()
      if (left && !left.pending) throw failure
    }
    if (deleteReports) for (const { id } of impact?.reports ?? []) dropUnsavedNotes(id)
    onDone()
  }, 'researchDelete.failed')
  const noteCount = impact ? countNotes(impact) : 0
  const kept = impact
    ? [...(deleteReports ? [] : impact.reports), ...impact.templates, ...impact.projects]
    : []
  return (
    <ConfirmDialog
      open
      title={t('researchDelete.sourceTitle', { title })}
      description={t('researchDelete.sourceHint')}
      confirmLabel={t(deletion.isPending ? 'researchDelete.cleaning' : 'common.delete')}
      cancelLabel={t('common.cancel')}
      disabled={!impact}
      pending={deletion.isPending}
      error={deletion.error ?? (error !== undefined && !isLoading ? t('common.error.server') : undefined)}
      onConfirm={() => void deletion.run()}
      onCancel={onCancel}
    >
      <Titles labelKey="researchDelete.unfinished" of={impact?.unfinished ?? []} />
      <Titles labelKey="researchDelete.retained" of={kept} />
      {impact && impact.reports.length > 0 && (
        <CheckboxInput
          label={t('researchDelete.withReports', { count: impact.reports.length })}
          value={deleteReports}
          isDisabled={deletion.isPending}
          onChange={setDeleteReports}
        />
      )}
      {deleteReports && noteCount > 0 && (
        <p role="status">{t('researchDelete.notes', { count: noteCount })}</p>
      )}
    </ConfirmDialog>
  )
}

interface TitlesProps {
  labelKey: 'researchDelete.unfinished' | 'researchDelete.retained'
  of: readonly { id: string; title: string }[]
}

function Titles({ labelKey, of: named }: TitlesProps) {
  const { t } = useTranslation()
  if (named.length === 0) return null
  return (
    <details>
      <summary>{t(labelKey, { count: named.length })}</summary>
      <ul className="mt-1 max-h-40 overflow-y-auto text-(--color-text-secondary)">
        {named.map(({ id, title }) => (
          <li key={id}>{title}</li>
        ))}
      </ul>
    </details>
  )
}

/** Of all that the author has written beside the reports, saved or not. */
function countNotes({ reports, notes }: ReferenceDeletionImpact): number {
  const unsaved = reports.flatMap(({ id }) => unsavedNotes(id))
  return new Set([...notes, ...unsaved].map(({ id }) => id)).size
}
