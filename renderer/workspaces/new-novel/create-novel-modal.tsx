import { type FormEvent, useId, useState } from 'react'
import { Button } from '../../kit/index.ts'
import { StatusMessage, TaskDialog, useTranslation } from '../../shell/index.ts'
import { useStagedImage } from './cover-picker/use-staged-image.ts'
import { CreateNovelForm } from './create-novel-form.tsx'
import { newNovelForm, type NovelForm } from './novel-form.ts'
import { useCreateNovel } from './use-create-novel.ts'

interface CreateNovelModalProps {
  isOpen: boolean
  onClose: () => void
  onProjectCreated?: () => void
  /** What the novel is about, if the author has written that down already. It can be changed here, too. */
  idea?: string
  onIdeaChange?: (idea: string) => void
}

export function CreateNovelModal({
  isOpen,
  onClose,
  onProjectCreated,
  idea = '',
  onIdeaChange,
}: CreateNovelModalProps) {
  const { t, lang } = useTranslation()
  const [hasIdea] = useState(idea.trim() !== '')
  const [form, setForm] = useState(() => newNovelForm(lang, idea.trim()))
  const change = (changed: NovelForm) => {
    setForm(changed)
    if (changed.description !== form.description) onIdeaChange?.(changed.description)
  }
  const cover = useStagedImage('project-cover')
  const formId = useId()
  const creation = useCreateNovel()

  const leave = () => {
    // Without a novel there is no use for its cover.
    void cover.clear()
    onClose()
  }
  const handleCreate = async (event: FormEvent) => {
    event.preventDefault()
    if (!form.title.trim() || creation.isPending) return
    if (!(await creation.run(form, cover.staged?.token))) return
    onProjectCreated?.()
    onClose()
  }
  return (
    <TaskDialog
      isOpen={isOpen}
      size="md"
      purpose={creation.isPending ? 'required' : 'form'}
      title={t('dashboard.createNovel.title')}
      description={t('dashboard.createNovel.subtitle')}
      closeLabel={t('dashboard.createNovel.close')}
      onOpenChange={() => {
        if (!creation.isPending) leave()
      }}
      footer={
        <div className="flex items-center justify-end gap-2">
          {creation.error && (
            <StatusMessage tone="error" className="me-auto">
              {creation.error}
            </StatusMessage>
          )}
          <Button
            variant="ghost"
            label={t('common.cancel')}
            isDisabled={creation.isPending}
            onClick={leave}
          />
          <Button
            variant="primary"
            type="submit"
            form={formId}
            label={t('dashboard.createNovel.submit')}
            isDisabled={!form.title.trim()}
            isLoading={creation.isPending}
          />
        </div>
      }
    >
      <form id={formId} name="create-novel-form" onSubmit={(event) => void handleCreate(event)}>
        <CreateNovelForm
          form={form}
          setForm={change}
          cover={cover}
          hasIdea={hasIdea}
          isDisabled={creation.isPending}
        />
      </form>
    </TaskDialog>
  )
}
