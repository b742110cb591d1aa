/*
 * Asks for a language and creates the sample novel in it. The id of the new novel goes to the
 * caller, who closes the dialog and moves on. While the creation runs, the dialog can be neither
 * closed nor changed, and if it fails, the error appears and the dialog stays for another try.
 */
import { useState } from 'react'
import { PROJECT_LANGUAGES, type ProjectLanguage } from '../../../../shared/novel/index.ts'
import { Button } from '../../../kit/index.ts'
import {
  PROJECT_LANGUAGE_OPTIONS,
  quillVane,
  Selector,
  StatusMessage,
  TaskDialog,
  useAction,
  useTranslation,
} from '../../../shell/index.ts'

interface SampleProjectDialogProps {
  onClose: () => void
  onCreated: (projectId: string) => void
}

/** Puts a finished novel on the shelf, for whoever wants to try things out. */
export function SampleProjectDialog({ onClose, onCreated }: SampleProjectDialogProps) {
  const { t, lang } = useTranslation()
  // Starts with the language of the interface, and is the author's own choice from then on.
  const [language, setLanguage] = useState<ProjectLanguage>(lang)
  const creation = useAction(async () => {
    const { projectId } = await quillVane.createSampleProject({ language })
    // Reached only when the novel exists: a failed creation leaves the action before this line.
    onCreated(projectId)
  }, 'common.actionFailed')
  const isBusy = creation.isPending
  return (
    <TaskDialog
      isOpen
      purpose={isBusy ? 'required' : 'form'}
      aria-busy={isBusy}
      title={t('product.sample.title')}
      description={t('product.sample.description')}
      closeLabel={t('common.close')}
      onOpenChange={() => {
        // The dialog is open as long as it is mounted, so any change it asks for can only mean
        // closing.
        if (!isBusy) onClose()
      }}
      footer={
        <div className="flex justify-end gap-2">
          <Button variant="ghost" label={t('common.cancel')} isDisabled={isBusy} onClick={onClose} />
          <Button
            variant="primary"
            label={t('product.sample.create')}
            isLoading={isBusy}
            onClick={() => {
              // A second press during the creation could otherwise put a second sample on the
              // shelf.
              if (!isBusy) void creation.run()
            }}
          />
        </div>
      }
    >
      <Selector
        label={t('dashboard.createNovel.languageLabel')}
        width="100%"
        value={language}
        options={PROJECT_LANGUAGE_OPTIONS}
        isDisabled={isBusy}
        onChange={(value) => setLanguage(PROJECT_LANGUAGES.find((known) => known === value) ?? language)}
      />
      {creation.error && (
        <StatusMessage tone="error" className="mt-4">
          {creation.error}
        </StatusMessage>
      )}
    </TaskDialog>
  )
}
