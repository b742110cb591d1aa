import { useState } from 'react'
import type { ResearchReport } from '../../../../../shared/research/index.ts'
import { Button } from '../../../../kit/index.ts'
import {
  Delayed,
  ErrorState,
  RestoredNotice,
  Selector,
  TaskDialog,
  Textarea,
  useTranslation,
  useUnsavedForm,
} from '../../../../shell/index.ts'
import { useReferenceProjectEntry } from '../../use-reference-project-entry.ts'
import { referenceTo } from './reference-to.ts'

const MOST_WORDS = 2000

interface ReportProjectDialogProps {
  report: Pick<ResearchReport, 'id' | 'title'>
  onClose: () => void
}

/** Takes a report into the conversation about one of the author's novels. */
export function ReportProjectDialog({ report, onClose }: ReportProjectDialogProps) {
  const { t } = useTranslation()
  const { projects, loading, failed, retry, open } = useReferenceProjectEntry()
  const [projectId, setProjectId] = useState<string>()
  const form = useUnsavedForm(`quillVane_improveNovel:${report.id}`, { goal: '' })
  const isChosen = projects.some(({ id }) => id === projectId)
  const goOn = () => {
    if (!projectId || !isChosen) return
    const prompt = `${t('reportReader.improvePrompt')}\n${form.fields.goal.trim()}`.trim()
    open({ projectId, reference: referenceTo(report), prompt, onTaken: form.end })
    onClose()
  }
  return (
    <TaskDialog
      isOpen
      title={t('reportReader.improveNovel')}
      description={t('reportReader.improveHint')}
      closeLabel={t('common.close')}
      onOpenChange={onClose}
      footer={
        <div className="flex justify-end gap-2">
          <Button
            variant="ghost"
            label={t('common.cancel')}
            onClick={() => {
              form.end()
              onClose()
            }}
          />
          <Button
            variant="primary"
            label={t('reportReader.continue')}
            isDisabled={!isChosen || loading || failed}
            onClick={goOn}
          />
        </div>
      }
    >
      <RestoredNotice form={form} />
      <div className="flex flex-col gap-4">
        {loading ? (
          <Delayed>
            <p role="status">{t('common.loading')}</p>
          </Delayed>
        ) : failed ? (
          <ErrorState retry={retry}>{t('templates.projectDialog.loadFailed')}</ErrorState>
        ) : projects.length === 0 ? (
          <p>{t('templates.projectDialog.empty')}</p>
        ) : (
          <Selector
            label={t('templates.projectDialog.novel')}
            placeholder={t('templates.projectDialog.chooseNovel')}
            width="100%"
            hasSearch
            value={projectId}
            options={projects.map(({ id, title }) => ({ value: id, label: title }))}
            onChange={(value) => setProjectId(value ?? undefined)}
          />
        )}
        <Textarea
          label={t('reportReader.improveGoal')}
          placeholder={t('reportReader.improvePlaceholder')}
          width="100%"
          rows={3}
          maxLength={MOST_WORDS}
          value={form.fields.goal}
          onChange={(goal) => form.change({ goal })}
        />
      </div>
    </TaskDialog>
  )
}
