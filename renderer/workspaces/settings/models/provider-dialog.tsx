/*
 * Shows a form for adding a provider or, when one is passed in, for changing, testing or deleting
 * it. The form starts from a snapshot taken at the first render, and both the question about
 * unsaved changes and the content of an update come from comparing with it. Saving, deleting and
 * testing are separate actions, each with its own pending state and error. Saving and deleting
 * close the dialog once the write has succeeded, while a refused address is marked at its field
 * and leaves it open.
 */
import { Trash2 } from 'lucide-react'
import { type FormEvent, useId, useState } from 'react'
import type { ModelProvider, ModelProviderConnectionTestResult } from '../../../../shared/models/records.ts'
import { Button } from '../../../kit/index.ts'
import {
  ConfirmDialog,
  quillVane,
  StatusMessage,
  TaskDialog,
  useAction,
  useLeaving,
  useTranslation,
} from '../../../shell/index.ts'
import { ConnectionTest } from './connection-test.tsx'
import { type FaultyField, ProviderFields } from './provider-fields.tsx'
import {
  formFromProvider,
  newProviderForm,
  providerChanges,
  type ProviderForm,
  providerPayload,
} from './provider-form.ts'

interface ModelProviderFormDialogProps {
  /** The one to change; without it a new one is added. */
  provider?: ModelProvider
  onClose: () => void
}

/** Main process and database say no to an address with these codes, in words of their own language. */
const ADDRESS_REFUSALS = ['INVALID_URL', 'CREDENTIALS', 'SCHEME', 'BLOCKED_ADDRESS']
/**
 * The code is compared and not the message, whose wording may vary. Whatever is no Error or has no
 * listed code counts as an ordinary failure.
 */
const refusesAddress = (error: unknown) =>
  error instanceof Error && 'code' in error && ADDRESS_REFUSALS.includes(String(error.code))

export function ModelProviderFormDialog({ provider, onClose }: ModelProviderFormDialogProps) {
  const { t } = useTranslation()
  const formId = useId()
  // Computed once and never replaced, even if the provider prop changes while the dialog is open.
  // providerChanges needs the values the author began with, or it could not tell an edit from a
  // change made elsewhere.
  const [initial] = useState(() =>
    provider ? formFromProvider(provider) : newProviderForm(t('settings.models.draftTextModel')),
  )
  const [form, setForm] = useState(initial)
  // Comparing the text works because merging a part into the form keeps the order of its keys. An
  // edit that is typed back to the old value counts as no change.
  const isChanged = JSON.stringify(form) !== JSON.stringify(initial)
  const { leave, question } = useLeaving(isChanged, onClose)
  const [faultyField, setFaultyField] = useState<FaultyField>()
  const [result, setResult] = useState<ModelProviderConnectionTestResult>()
  const [isDeleting, setDeleting] = useState(false)
  // An edit to whichever field clears the error mark. With a stored provider the test result is
  // kept, since it describes the saved settings, which an edit does not touch.
  const change = (part: Partial<ProviderForm>) => {
    setFaultyField(undefined)
    // It was about what stood there before.
    if (!provider) setResult(undefined)
    setForm((before) => ({ ...before, ...part }))
  }

  // The answer of the write alone decides: the list behind the dialog hears of the change by itself.
  const saving = useAction(async () => {
    try {
      if (provider)
        await quillVane.updateModelProvider({ id: provider.id, ...providerChanges(form, initial) })
      else await quillVane.createModelProvider(providerPayload(form))
    } catch (error) {
      // A refused address ends the action without an error, so only the field shows it. Other
      // errors are thrown on and appear in the footer as saving.error.
      if (!refusesAddress(error)) throw error
      setFaultyField('baseUrl')
      return
    }
    onClose()
  }, 'settings.models.saveFailed')
  const deletion = useAction(async (id: string) => {
    await quillVane.deleteModelProvider({ id })
    onClose()
  }, 'settings.models.deleteFailed')
  const test = useAction(async () => {
    // A stored provider is tested by its id, as it was last saved; a new one has no id yet, so its
    // whole draft is sent.
    const tested = provider ? { id: provider.id } : { draft: providerPayload(form) }
    setResult(await quillVane.testModelProviderConnection(tested))
  }, 'settings.models.testConnectionFailed')

  // A running test is left out, so it blocks neither saving nor closing.
  const isBusy = saving.isPending || deletion.isPending
  const submit = (event: FormEvent) => {
    event.preventDefault()
    // Pressing Enter in a field also submits the form, so the check cannot be left to the button.
    if (isBusy) return
    // Null means the field was cleared or the stored provider has no window. The address is not
    // checked here; the write decides on it.
    if (form.contextWindowTokens === null) setFaultyField('contextWindowTokens')
    else void saving.run()
  }
  return (
    <TaskDialog
      isOpen
      size="md"
      purpose={isBusy ? 'required' : 'form'}
      title={t(provider ? 'settings.models.dialogTitle' : 'settings.models.addTextModel')}
      closeLabel={t('common.close')}
      onOpenChange={() => {
        // Covers the ways of closing other than Cancel, which is disabled during a write.
        if (!isBusy) leave()
      }}
      footer={
        <div className="flex items-center gap-2">
          {provider && (
            <Button
              variant="ghost"
              icon={Trash2}
              label={t('settings.models.delete')}
              isDisabled={isBusy}
              onClick={() => setDeleting(true)}
              className="-ms-3"
            />
          )}
          {saving.error && <StatusMessage tone="error">{saving.error}</StatusMessage>}
          <Button
            variant="ghost"
            label={t('common.cancel')}
            isDisabled={isBusy}
            onClick={leave}
            className="ms-auto"
          />
          <Button
            variant="primary"
            type="submit"
            form={formId}
            label={t('common.save')}
            isLoading={saving.isPending}
          />
        </div>
      }
    >
      <form id={formId} className="flex flex-col gap-4" onSubmit={submit}>
        <ProviderFields form={form} provider={provider} faultyField={faultyField} onChange={change} />
        <ConnectionTest test={test} result={result} isOfSavedSettings={provider !== undefined && isChanged} />
      </form>
      {question}
      {provider && (
        <ConfirmDialog
          open={isDeleting}
          title={t('settings.models.deleteQuestion')}
          description={t('settings.models.deleteConsequence', { name: provider.name })}
          confirmLabel={t('settings.models.delete')}
          cancelLabel={t('common.cancel')}
          pending={deletion.isPending}
          error={deletion.error}
          onConfirm={() => void deletion.run(provider.id)}
          onCancel={() => setDeleting(false)}
        />
      )}
    </TaskDialog>
  )
}
