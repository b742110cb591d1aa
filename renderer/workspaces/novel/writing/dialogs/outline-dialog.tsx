import { type FormEvent, type ReactNode, useId } from 'react'
import { Button, NumberInput } from '../../../../kit/index.ts'
import {
  lengthUnit,
  type MessageKey,
  RequiredInput,
  RestoredNotice,
  StatusMessage,
  TaskDialog,
  type UnsavedForm,
  useAction,
  useLeaving,
  useNovel,
  useTranslation,
} from '../../../../shell/index.ts'

interface OutlineDialogProps {
  title: string
  submitLabel: string
  form: Pick<UnsavedForm<object>, 'unseen' | 'keptAt' | 'startOver' | 'end'>
  /** Says what did not work when `save` fails. The dialog then stays, with all that was filled in. */
  failureKey: MessageKey
  /** What the dialog does besides must end first. */
  isBusy?: boolean
  /** There is more to lose than a title. */
  hasWritten: boolean
  /** Answers undefined when the author has to see something before. */
  save: (form: HTMLElement) => Promise<object | undefined>
  onClose: () => void
  /** The fields. */
  children: ReactNode
}

/** The frame of the dialogs in which an author plans a chapter or a volume. */
export function OutlineDialog({
  title,
  submitLabel,
  form: unsaved,
  failureKey,
  isBusy = false,
  hasWritten,
  save,
  onClose,
  children,
}: OutlineDialogProps) {
  const { t } = useTranslation()
  const formId = useId()
  const end = () => {
    unsaved.end()
    onClose()
  }
  const { leave, question } = useLeaving(hasWritten, end)
  const saving = useAction(async (form: HTMLElement) => {
    if (await save(form)) end()
  }, failureKey)
  const hasUnseen = Object.keys(unsaved.unseen).length > 0
  const submit = (event: FormEvent<HTMLElement>) => {
    event.preventDefault()
    if (!isBusy && !saving.isPending) void saving.run(event.currentTarget)
  }
  return (
    <TaskDialog
      isOpen
      purpose={saving.isPending ? 'required' : 'form'}
      title={title}
      closeLabel={t('common.close')}
      onOpenChange={() => {
        if (!saving.isPending) leave()
      }}
      footer={
        <div className="flex items-center justify-end gap-2">
          {(saving.error || hasUnseen) && (
            <StatusMessage tone="error" className="me-auto">
              {saving.error ?? t('common.unseen')}
            </StatusMessage>
          )}
          <Button variant="ghost" label={t('common.cancel')} isDisabled={saving.isPending} onClick={leave} />
          <Button
            variant="primary"
            type="submit"
            form={formId}
            label={submitLabel}
            isDisabled={isBusy}
            isLoading={saving.isPending}
          />
        </div>
      }
    >
      <RestoredNotice form={unsaved} />
      <form id={formId} className="flex flex-col gap-4" onSubmit={submit}>
        {children}
      </form>
      {question}
    </TaskDialog>
  )
}

interface TitleFieldProps {
  label: string
  placeholder: string
  value: string
  onChange: (title: string) => void
}

/** What a chapter or a volume is called: the first thing to fill in. */
export function TitleField(props: TitleFieldProps) {
  return (
    <RequiredInput
      {...props}
      width="100%"
      maxLength={500}
      autoComplete="off"
      hasSpellCheck={false}
      hasAutoFocus
      data-autofocus=""
    />
  )
}

interface WordsFieldProps {
  /** Its language decides whether words or characters are counted. */
  projectId: string
  /** The least that a plan can be, and one step of the field. */
  least: number
  value: number | null
  onChange: (words: number | null) => void
}

export function WordsField({ projectId, least, value, onChange }: WordsFieldProps) {
  const { t } = useTranslation()
  const language = useNovel(projectId).value?.language
  return (
    <NumberInput
      label={t('editor.chapter.estimatedWordsLabel')}
      width="100%"
      min={least}
      step={least}
      isIntegerOnly
      isWheelEnabled={false}
      unit={lengthUnit(t, language)}
      value={value}
      hasClear
      onChange={onChange}
    />
  )
}

/** A plan as it is stored: an emptied field means the usual length, and none is shorter than the least. */
export function withPlannedWords<Plan extends { estimatedWordCount?: number | null }>(
  { estimatedWordCount, ...plan }: Plan,
  { usual, least }: { usual: number; least: number },
): Omit<Plan, 'estimatedWordCount'> & { estimatedWordCount?: number } {
  if (estimatedWordCount === undefined) return plan
  return { ...plan, estimatedWordCount: Math.max(least, estimatedWordCount || usual) }
}
