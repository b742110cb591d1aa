/*
 * Asks for a new novel in one of two ways: hand the idea to the assistant as a message, or fill in
 * the fields and create it directly. Both tabs edit the same description, which lives apart from
 * the other fields because the page that opened the dialog may own the idea. Creating ends the
 * kept form, reports the idea as taken and closes. Handing over closes at once, but ends the form
 * only when the message field has taken the text. Leaving drops both the form and the staged
 * cover.
 */
import { useNavigate } from '@tanstack/react-router'
import { PenLine, Sparkles } from 'lucide-react'
import { type FormEvent, useId, useState } from 'react'
import { beginMessage } from '../../assistant/index.ts'
import { Button } from '../../kit/index.ts'
import { servingModel, useWorkloadModels } from '../../models/index.ts'
import {
  StatusMessage,
  Tabs,
  TabsList,
  TabsPanel,
  TaskDialog,
  Textarea,
  useTranslation,
  useUnsavedForm,
} from '../../shell/index.ts'
import { useStagedImage } from './cover-picker/use-staged-image.ts'
import { NovelFields } from './novel-fields.tsx'
import { newNovelForm, type NovelForm } from './novel-form.ts'
import { useCreateNovel } from './use-create-novel.ts'

interface CreateNovelModalProps {
  isOpen: boolean
  onClose: () => void
  /** What the novel is about, if the author has written that down already. It can be changed here, too. */
  idea?: string
  /**
   * Called only when the text really changes, with the text as typed.
   */
  onIdeaChange?: (idea: string) => void
  /** This idea has become a novel, or a message to the assistant. Its author may have written another one since. */
  onIdeaTaken?: (idea: string) => void
}

export function CreateNovelModal({
  isOpen,
  onClose,
  idea = '',
  onIdeaChange,
  onIdeaTaken,
}: CreateNovelModalProps) {
  const { t, lang } = useTranslation()
  const navigate = useNavigate()
  const { value: workloads } = useWorkloadModels()
  // Holds every field but the description. Its own description is overridden when the form is put
  // together below.
  const rest = useUnsavedForm('quillVane_novel:new', newNovelForm(lang))
  // A form kept from earlier was filled in by hand, so the dialog opens on that tab. Otherwise
  // this stays undefined until the author picks a tab.
  const [chosen, setChosen] = useState<'ai' | 'manual' | undefined>(
    rest.keptAt === undefined ? undefined : 'manual',
  )
  // Without a model nobody would answer there.
  const lacksModel = workloads !== undefined && !servingModel(workloads, 'daily_driver')
  // While the models are still loading, nothing counts as lacking and the assistant tab shows. If
  // it then turns out that no model serves, the tab changes to manual, unless the author has
  // picked one.
  const mode = chosen ?? (lacksModel ? 'manual' : 'ai')
  // Decides whether the manual tab has a field for the idea. It is set at mount and at each change
  // of tab, not while typing.
  const [hasIdea, setHasIdea] = useState(idea.trim() !== '')
  // The idea is kept where it was written first.
  const [description, setDescription] = useState(idea.trim())
  const form: NovelForm = { ...rest.fields, description }
  // A part without a description keeps the current one. For example, a new title alone goes to the
  // kept form and does not call onIdeaChange, so the page's untrimmed idea is not replaced by the
  // trimmed copy held here.
  const change = ({ description: changed = description, ...part }: Partial<NovelForm>) => {
    rest.change(part)
    setDescription(changed)
    if (changed !== description) onIdeaChange?.(changed)
  }
  const cover = useStagedImage('project-cover')
  const formId = useId()
  const creation = useCreateNovel()

  const close = () => {
    // Without a novel there is no use for its cover.
    void cover.clear()
    onClose()
  }
  const leave = () => {
    rest.end()
    close()
  }
  const handleCreate = async (event: FormEvent) => {
    event.preventDefault()
    // Pressing Enter in a field can submit the form too, so the state of the button is not enough
    // to prevent a second run.
    if (creation.isPending) return
    // After a failure everything stays as it is: the dialog, the fields and the staged cover are
    // there for another try.
    if (!(await creation.run(form, cover.staged?.token))) return
    rest.end()
    onIdeaTaken?.(idea)
    // Not close(), which would discard the staged picture that was just handed to the new novel.
    onClose()
  }
  /** Only its author sends it, so what they wrote is kept until the message field has it. */
  const askAssistant = () => {
    const onTaken = () => {
      rest.end()
      // This is the idea as it was when the button was pressed, spaces included, so the page can
      // compare it with what it holds by then.
      onIdeaTaken?.(idea)
    }
    // The title stands in when there is no description. With neither, the message is the bare
    // command.
    const wish = form.description.trim() || form.title.trim()
    beginMessage(`/create-novel ${wish}`, { scopeType: 'global' }, { onTaken })
    // Not leave(), because that would end the kept form before the message field has the text.
    close()
    void navigate({ to: '/ai-assistant' })
  }
  return (
    <TaskDialog
      isOpen={isOpen}
      size="md"
      purpose={creation.isPending ? 'required' : 'form'}
      title={t('dashboard.createNovel.title')}
      closeLabel={t('dashboard.createNovel.close')}
      onOpenChange={() => {
        // A request to close is ignored while a creation is running, since its result still has to
        // be shown here.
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
          {mode === 'ai' ? (
            <Button variant="primary" label={t('common.creation.continueWithAi')} onClick={askAssistant} />
          ) : (
            <Button
              variant="primary"
              type="submit"
              form={formId}
              label={t('dashboard.createNovel.submit')}
              isLoading={creation.isPending}
            />
          )}
        </div>
      }
    >
      <Tabs
        value={mode}
        onChange={(next) => {
          if (creation.isPending) return
          // Narrows the tab's value to the two known modes. From here on the choice no longer
          // depends on the models.
          setChosen(next === 'ai' ? 'ai' : 'manual')
          // Decided once: it must not go from under the author's hands when they empty it.
          setHasIdea(form.description.trim() !== '')
        }}
      >
        <div className="border-b border-(--color-border)">
          <TabsList
            // Its words begin where those of the page do.
            className="-ms-3"
            aria-label={t('common.creation.mode')}
            items={[
              { id: 'ai', label: t('common.creation.ai'), icon: Sparkles },
              { id: 'manual', label: t('common.creation.manual'), icon: PenLine },
            ]}
          />
        </div>
        <TabsPanel value="ai" className="pt-4">
          <Textarea
            label={t('dashboard.createNovel.ideaLabel')}
            description={t('common.creation.handoffHint')}
            placeholder={t('dashboard.compose.ideaPlaceholder')}
            width="100%"
            rows={6}
            autoSize
            hasAutoFocus
            value={form.description}
            onChange={(changed) => change({ description: changed })}
          />
        </TabsPanel>
        <TabsPanel value="manual" className="pt-4">
          <form id={formId} name="create-novel-form" onSubmit={(event) => void handleCreate(event)}>
            <NovelFields form={form} change={change} cover={cover} isDisabled={creation.isPending}>
              {hasIdea && (
                <Textarea
                  label={t('dashboard.createNovel.ideaLabel')}
                  width="100%"
                  rows={3}
                  value={form.description}
                  isDisabled={creation.isPending}
                  onChange={(changed) => change({ description: changed })}
                />
              )}
            </NovelFields>
          </form>
        </TabsPanel>
      </Tabs>
    </TaskDialog>
  )
}
