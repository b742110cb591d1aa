/*
 * Asks for the author's goal and passes it on, joined to a prepared prompt and a reference to the
 * report, to the dialog for novels. The goal lives in an unsaved form, which ends when the prompt
 * is taken or the dialog cancelled.
 */
import type { ResearchReport } from '../../../../../shared/research/index.ts'
import { RestoredNotice, Textarea, useTranslation, useUnsavedForm } from '../../../../shell/index.ts'
import { NovelEntryDialog } from '../../novel-entry-dialog.tsx'
import { referenceTo } from './reference-to.ts'

const MOST_WORDS = 2000

interface ReportProjectDialogProps {
  report: Pick<ResearchReport, 'id' | 'title'>
  onClose: () => void
}

/** Takes a report into the conversation about one of the author's novels. */
export function ReportProjectDialog({ report, onClose }: ReportProjectDialogProps) {
  const { t } = useTranslation()
  // The key holds the id of the report, so goals typed for two reports do not mix.
  const form = useUnsavedForm(`quillVane_improveNovel:${report.id}`, { goal: '' })
  // May stay blank: the outer trim of the prompt then removes the line break as well.
  const { goal } = form.fields
  return (
    <NovelEntryDialog
      title={t('reportReader.improveNovel')}
      description={t('reportReader.improveHint')}
      reference={referenceTo(report)}
      prompt={`${t('reportReader.improvePrompt')}\n${goal.trim()}`.trim()}
      onTaken={form.end}
      onCancel={form.end}
      onClose={onClose}
    >
      <div>
        <RestoredNotice form={form} />
        <Textarea
          label={t('reportReader.improveGoal')}
          placeholder={t('reportReader.improvePlaceholder')}
          width="100%"
          rows={3}
          maxLength={MOST_WORDS}
          value={goal}
          onChange={(typed) => form.change({ goal: typed })}
        />
      </div>
    </NovelEntryDialog>
  )
}
