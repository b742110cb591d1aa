import { useNavigate } from '@tanstack/react-router'
import { type FormEvent, type ReactNode, useId, useState } from 'react'
import type { AiAgentTaskReference } from '../../../shared/assistant/index.ts'
import { beginMessage, useAiAssistantStore } from '../../assistant/index.ts'
import { Button } from '../../kit/index.ts'
import {
  Delayed,
  ErrorState,
  LoadingState,
  quillVane,
  RequiredChoice,
  Selector,
  TaskDialog,
  useRead,
  useTranslation,
} from '../../shell/index.ts'

interface NovelEntryDialogProps {
  title: string
  description: string
  /** The template or report to which the message points. */
  reference: AiAgentTaskReference
  /** For the author to send. */
  prompt: string
  /** The message field has it. */
  onTaken?: () => void
  /** The author wants nothing of it any more. */
  onCancel?: () => void
  onClose: () => void
  /** What else the author may say, below the novel. */
  children?: ReactNode
}

/** The way of a template or report into one of the author's novels: a conversation there that points at it. */
export function NovelEntryDialog({
  title,
  description,
  reference,
  prompt,
  onTaken,
  onCancel,
  onClose,
  children,
}: NovelEntryDialogProps) {
  const { t } = useTranslation()
  const navigate = useNavigate()
  const {
    value: novels,
    error,
    refresh,
  } = useRead('novels to enter', () => quillVane.listProjects(), {
    shows: ['novels'],
  })
  const [chosenId, setChosenId] = useState<string>()
  const chosen = novels?.find(({ id }) => id === chosenId)
  const formId = useId()
  const goOn = (event: FormEvent) => {
    event.preventDefault()
    if (!chosen) return
    // Wherever the author comes from, the conversation is about that novel.
    useAiAssistantStore.getState().setExplicitScopeIntent(true)
    // Only once that page is there: the message field beside this one would take the text, and go with its pane.
    void navigate({ to: '/ai-assistant' }).then(() =>
      beginMessage(
        prompt,
        { scopeType: 'project', projectId: chosen.id },
        { references: [reference], onTaken },
      ),
    )
    onClose()
  }
  return (
    <TaskDialog
      isOpen
      title={title}
      description={description}
      closeLabel={t('common.close')}
      onOpenChange={onClose}
      footer={
        <div className="flex justify-end gap-2">
          <Button
            variant="ghost"
            label={t('common.cancel')}
            onClick={() => {
              onCancel?.()
              onClose()
            }}
          />
          <Button
            variant="primary"
            type="submit"
            form={formId}
            label={t('reportReader.continue')}
            isDisabled={!novels?.length}
          />
        </div>
      }
    >
      <form id={formId} className="flex flex-col gap-4" onSubmit={goOn}>
        {novels?.length ? (
          <RequiredChoice isMissing={!chosen}>
            {(status) => (
              <Selector
                label={t('templates.existing.novel')}
                placeholder={t('templates.existing.choose')}
                width="100%"
                hasSearch
                value={chosenId}
                status={status}
                options={novels.map((novel) => ({ value: novel.id, label: novel.title }))}
                onChange={(id) => setChosenId(id)}
              />
            )}
          </RequiredChoice>
        ) : novels ? (
          <p className="text-(--color-text-secondary)">{t('templates.existing.none')}</p>
        ) : error === undefined ? (
          <Delayed>
            <LoadingState>{t('common.loading')}</LoadingState>
          </Delayed>
        ) : (
          <ErrorState retry={refresh}>{t('templates.existing.failed')}</ErrorState>
        )}
        {children}
      </form>
    </TaskDialog>
  )
}
