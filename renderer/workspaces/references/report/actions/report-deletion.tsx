/*
 * Deletes a report behind a confirmation. The button only opens the dialog; confirming runs the
 * action, and once the report is known to be gone its unsaved notes are dropped, the dialog closes
 * and the parent is told. A failure ends the action before these steps, so the dialog stays open
 * with the error and the notes are kept.
 */
import { Trash2 } from 'lucide-react'
import { useState } from 'react'
import { Button } from '../../../../kit/index.ts'
import { ConfirmDialog, quillVane, useAction, useTranslation } from '../../../../shell/index.ts'
import type { ReportReading } from '../notes/report-reading.ts'
import { dropUnsavedNotes, useNoteCount } from '../notes/unsaved-notes.ts'

interface ReportDeletionProps {
  /** Its notes go along. */
  reading: Pick<ReportReading, 'reportId' | 'notes'>
  onDeleted: () => void
}

/** Deletes a report, after its author has heard what else goes. */
export function ReportDeletion({ reading, onDeleted }: ReportDeletionProps) {
  const { t } = useTranslation()
  const { reportId } = reading
  const noteCount = useNoteCount(reading)
  const [isAsking, setAsking] = useState(false)
  const deletion = useAction(async () => {
    try {
      await quillVane.deleteDeconstructionReport({ id: reportId })
    } catch (error) {
      // Where its run has not ended in time the report is gone all the same, and the next start clears the rest.
      if ((await quillVane.getDeconstructionReport({ id: reportId })) !== null) throw error
    }
    // Reached after a plain success and also after a rejected call whose report then reads as
    // null. Should that read fail too, its error ends the action before this line.
    dropUnsavedNotes(reportId)
    setAsking(false)
    onDeleted()
  }, 'researchDelete.failed')
  return (
    <div className="report-deletion">
      <Button
        variant="ghost"
        size="sm"
        icon={Trash2}
        label={t('common.delete')}
        onClick={() => {
          // Cancelling leaves the error where it is, so without this an earlier failure would
          // greet the author when the dialog opens again.
          deletion.clearError()
          setAsking(true)
        }}
      />
      <ConfirmDialog
        open={isAsking}
        title={t('researchDelete.reportTitle')}
        description={
          <>
            {t('researchDelete.reportHint')}
            {noteCount > 0 && ` ${t('researchDelete.notes', { count: noteCount })}`}
          </>
        }
        confirmLabel={t(deletion.isPending ? 'researchDelete.cleaning' : 'common.delete')}
        cancelLabel={t('common.cancel')}
        pending={deletion.isPending}
        error={deletion.error}
        onConfirm={() => void deletion.run()}
        onCancel={() => setAsking(false)}
      />
    </div>
  )
}
