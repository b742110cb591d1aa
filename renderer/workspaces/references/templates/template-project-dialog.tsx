/*
 * Lets the author choose one of their novels and opens it with the template as a reference and a
 * prepared prompt. The projects and the opening come from useReferenceProjectEntry; only the
 * choice is kept here. The body shows a failure, the loading, an empty list or the selector, in
 * that order of precedence.
 */
import { useState } from 'react'
import { Button } from '../../../kit/index.ts'
import { ErrorState, LoadingState, Selector, TaskDialog, useTranslation } from '../../../shell/index.ts'
import { useReferenceProjectEntry } from '../use-reference-project-entry.ts'

interface TemplateProjectDialogProps {
  templateId: string
  /**
   * Becomes the label of the reference that is handed over; the dialog's own heading is a fixed
   * text.
   */
  title: string
  onClose: () => void
}

/** Hands a template over to the conversation of a novel that the author has already. */
export function TemplateProjectDialog({ templateId, title, onClose }: TemplateProjectDialogProps) {
  const { t } = useTranslation()
  const { projects, loading, failed, retry, open } = useReferenceProjectEntry()
  const [projectId, setProjectId] = useState<string>()
  // False while nothing is chosen and also when the chosen novel is no longer in the list. As the
  // button is disabled until this holds, projectId is defined when the click handler uses it.
  const isReady = projects.some(({ id }) => id === projectId)
  return (
    <TaskDialog
      isOpen
      title={t('templates.existing.title')}
      description={t('templates.existing.hint')}
      closeLabel={t('common.close')}
      onOpenChange={onClose}
      footer={
        <div className="flex justify-end gap-2">
          <Button variant="ghost" label={t('common.cancel')} onClick={onClose} />
          <Button
            variant="primary"
            label={t('common.creation.continueWithAi')}
            isDisabled={!isReady}
            onClick={() => {
              // Without "as const" the type would widen to string and no longer name this one kind
              // of reference.
              const reference = { type: 'template' as const, templateId, label: title }
              open({ projectId: projectId!, reference, prompt: t('templates.existing.prompt') })
              onClose()
            }}
          />
        </div>
      }
    >
      {failed ? (
        <ErrorState retry={retry}>{t('templates.existing.failed')}</ErrorState>
      ) : loading ? (
        <LoadingState>{t('common.loading')}</LoadingState>
      ) : projects.length === 0 ? (
        <p className="text-(--color-text-secondary)">{t('templates.existing.none')}</p>
      ) : (
        <Selector
          label={t('templates.existing.novel')}
          width="100%"
          hasSearch
          value={projectId ?? ''}
          placeholder={t('templates.skill.choose')}
          options={projects.map((project) => ({ value: project.id, label: project.title }))}
          onChange={(id) => setProjectId(id ?? undefined)}
        />
      )}
    </TaskDialog>
  )
}
