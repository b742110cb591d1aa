/*
 * Lets an author begin a new skill in one of two tabs: a wish for the assistant, or the fields
 * filled in by hand. Each tab has an unsaved form of its own, and leaving the dialog ends both.
 * The wish goes out as a chat message and the app moves on to the assistant, while the fields are
 * checked and sent by `creating` from `useNewSkill`, which reports through `onCreated`. The main
 * button in the footer follows the tab: it submits the wish's form by its id, or calls `create`.
 */
import { useNavigate } from '@tanstack/react-router'
import { PenLine, Sparkles } from 'lucide-react'
import { type FormEvent, useId, useRef, useState } from 'react'
import type { SkillDetail } from '../../../../shared/skills/index.ts'
import { beginMessage } from '../../../assistant/index.ts'
import { Button } from '../../../kit/index.ts'
import {
  RequiredChoice,
  RequiredTextarea,
  RestoredNotice,
  StatusMessage,
  Tabs,
  TabsList,
  TabsPanel,
  TaskDialog,
  TOUR_TARGETS,
  useLeaving,
  useTranslation,
  useUnsavedForm,
} from '../../../shell/index.ts'
import { SkillFieldset } from './skill-fieldset.tsx'
import { SkillToolsReference } from './skill-tools-reference.tsx'
import { TargetFields } from './target-fields.tsx'
import { useNewSkill } from './use-new-skill.ts'
import { NO_WISH, WISH_KEY } from './wish.ts'

interface SkillEditorDialogProps {
  /**
   * Called with the finished skill after the form has been ended; nothing in this dialog closes it
   * then, so the caller has to.
   */
  onCreated: (skill: SkillDetail) => void
  onCancel: () => void
}

/** A new skill: the assistant writes it from a wish, or its author does. */
export function SkillEditorDialog({ onCreated, onCancel }: SkillEditorDialogProps) {
  const { t } = useTranslation()
  const navigate = useNavigate()
  const skill = useNewSkill(onCreated)
  const { form, creating } = skill
  // Handed over, it takes nothing along that its author has written by themselves.
  const wish = useUnsavedForm(WISH_KEY, NO_WISH)
  const { text, targets } = wish.fields
  const { isPending, error } = creating
  // Decides the starting tab on the first render only. Later changes to the fields don't switch
  // tabs; the author does.
  const isBegun = Object.keys(form.changes).length > 0
  // Whoever has begun to write it comes back to that.
  const [mode, setMode] = useState<'ai' | 'manual'>(isBegun ? 'manual' : 'ai')
  // Changes in either tab count, also in the one out of sight, because leaving ends both forms.
  const { leave, question } = useLeaving(isBegun || Object.keys(wish.changes).length > 0, () => {
    form.end()
    wish.end()
    onCancel()
  })

  // Ties the footer's submit button to the form, which lies elsewhere in the dialog. Submitting,
  // rather than a plain click handler, lets the browser check the required fields first.
  const wishId = useId()
  const handOver = (event: FormEvent) => {
    // Otherwise the browser would submit the form itself and load a new page.
    event.preventDefault()
    // The targets go in by their ids, not their translated labels: `writing` and `general` become
    // "writing, general".
    const place = t('settings.skills.editor.aiTargetsPrompt', { targets: targets.join(', ') })
    // The wish is ended only when the message has been taken, so until then it is kept although
    // the dialog is gone. What was written by hand in the other tab is left alone.
    beginMessage(`/create-skill ${text.trim()}\n${place}`, { scopeType: 'global' }, { onTaken: wish.end })
    // Goes past `leave`, so no question is asked: the wish isn't being given up but handed on.
    onCancel()
    void navigate({ to: '/ai-assistant' })
  }
  // Holds the fields of the manual tab, so that the search for a faulty one stays within them.
  const texts = useRef<HTMLDivElement>(null)
  const create = () => {
    // Not awaited, since the faults show up with the next render and not with the end of the run.
    // Looking for them at once would still find the page as it was before the check. If no field
    // is marked, the focus stays where it is.
    void creating.run()
    // The first field that speaks of a problem, once it does: it may be far above.
    requestAnimationFrame(() => texts.current?.querySelector<HTMLElement>('[aria-invalid="true"]')?.focus())
  }
  return (
    <Tabs value={mode} onChange={(next) => setMode(next === 'manual' ? 'manual' : 'ai')}>
      <TaskDialog
        isOpen
        size="lg"
        purpose={isPending ? 'required' : 'form'}
        title={t('settings.skills.create')}
        closeLabel={t('common.close')}
        closeTour={TOUR_TARGETS.skillEditorClose}
        data-tour={TOUR_TARGETS.skillEditor}
        onOpenChange={() => {
          // While the skill is being made, closing is ignored; the cancel button is disabled for
          // the same time.
          if (!isPending) leave()
        }}
        footer={
          <div className="flex items-center justify-end gap-2">
            {error && (
              <StatusMessage tone="error" className="me-auto">
                {error}
              </StatusMessage>
            )}
            <Button variant="ghost" label={t('common.cancel')} isDisabled={isPending} onClick={leave} />
            {mode === 'ai' ? (
              <Button
                variant="primary"
                type="submit"
                form={wishId}
                label={t('common.creation.continueWithAi')}
              />
            ) : (
              <Button
                variant="primary"
                label={t('settings.skills.editor.submit')}
                isLoading={isPending}
                onClick={create}
              />
            )}
          </div>
        }
      >
        <div className="mb-4 border-b border-(--color-border)">
          <TabsList
            className="-ms-3"
            aria-label={t('common.creation.mode')}
            items={[
              { id: 'ai', label: t('settings.skills.editor.modeAi'), icon: Sparkles },
              {
                id: 'manual',
                label: t('settings.skills.editor.modeManual'),
                icon: PenLine,
                dataTour: TOUR_TARGETS.skillModeManual,
              },
            ]}
          />
        </div>
        <RestoredNotice form={mode === 'ai' ? wish : form} />
        <TabsPanel value="ai">
          <form id={wishId} className="flex flex-col gap-4" onSubmit={handOver}>
            <RequiredTextarea
              label={t('settings.skills.editor.wish')}
              description={t('common.creation.handoffHint')}
              placeholder={t('settings.skills.editor.wishPlaceholder')}
              width="100%"
              rows={5}
              hasAutoFocus
              value={text}
              onChange={(changed) => wish.change({ text: changed })}
            />
            <RequiredChoice isMissing={targets.length === 0}>
              {() => (
                <TargetFields targets={targets} onChange={(chosen) => wish.change({ targets: chosen })} />
              )}
            </RequiredChoice>
          </form>
        </TabsPanel>
        <TabsPanel
          value="manual"
          className="grid grid-cols-[minmax(0,1fr)_268px] gap-6 @max-[640px]:grid-cols-1"
        >
          <SkillFieldset skill={skill} ref={texts} />
          <aside
            data-tour={TOUR_TARGETS.skillFieldTools}
            className="border-s border-(--color-border) ps-6 @max-[640px]:border-s-0 @max-[640px]:ps-0"
          >
            <SkillToolsReference targets={form.fields.targets} />
          </aside>
        </TabsPanel>
        {question}
      </TaskDialog>
    </Tabs>
  )
}
