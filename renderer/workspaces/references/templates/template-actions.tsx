/*
 * Puts the actions for a stored template behind one menu: handing it to the assistant or to an
 * existing novel, copying it and deleting it. Copying runs straight from the menu, while deleting
 * and choosing a novel first open a dialog. What follows is left to the caller, which learns of a
 * finished copy through onOpen and of a deletion through onDeleted.
 */
import { BookOpen, Copy, Ellipsis, Sparkles, Trash2 } from 'lucide-react'
import { useRef, useState } from 'react'
import type { TemplateDetail } from '../../../../shared/templates/index.ts'
import { DropdownMenu } from '../../../kit/index.ts'
import {
  ConfirmDialog,
  quillVane,
  requireSignedInAccount,
  StatusMessage,
  useAction,
  useTranslation,
} from '../../../shell/index.ts'
import { templateWords } from '../../../templates/index.ts'
import { NovelEntryDialog } from '../novel-entry-dialog.tsx'
import { useTemplateChatEntry } from './use-template-chat-entry.ts'

interface TemplateActionsProps {
  template: TemplateDetail
  /**
   * Receives the id of the new copy, not of this template.
   */
  onOpen: (id: string) => void
  /** It was deleted. */
  onDeleted: () => void
}

/** What can be done with a template as it is stored. */
export function TemplateActions({ template, onOpen, onDeleted }: TemplateActionsProps) {
  const { t } = useTranslation()
  const askAssistant = useTemplateChatEntry()
  const { id, title, structure } = template
  const name = templateWords(title, structure?.templateParameters)
  // Which of the two dialogs is open. As a single value it can never have both open.
  const [asked, setAsked] = useState<'delete' | 'project'>()
  /** One for each copy: asked for again, it is the same. */
  const intentId = useRef(crypto.randomUUID())
  // The intent id is replaced only after the copy has succeeded. If the call fails, the next try
  // sends the same id again; after a success, a further copy gets an id of its own.
  const copying = useAction(async () => {
    const copy = await quillVane.copyTemplate({ id, intentId: intentId.current, title })
    intentId.current = crypto.randomUUID()
    onOpen(copy.id)
  }, 'common.actionFailed')
  // A failed call never reaches onDeleted. The dialog then stays open, since "asked" is not reset
  // here, and shows the error beside the button for another try.
  const deleting = useAction(async () => {
    await quillVane.deleteTemplate({ id })
    onDeleted()
  }, 'common.actionFailed')
  // Wraps a menu handler so that the account is checked at the click, not while drawing. For
  // deleting, this means the check comes before the confirmation is even opened.
  const signedIn = (run: () => void) => () => {
    if (requireSignedInAccount()) run()
  }
  return (
    <>
      {copying.error && <StatusMessage tone="error">{copying.error}</StatusMessage>}
      <DropdownMenu
        hasChevron={false}
        alignment="end"
        button={{
          variant: 'ghost',
          isIconOnly: true,
          icon: Ellipsis,
          label: t('dashboard.projectShelf.moreActions'),
        }}
        items={[
          {
            label: t('templates.edit.planWithAssistant'),
            icon: Sparkles,
            // The name passed on is the one worked out by templateWords with the parameters,
            // whereas the copy above is made with the raw title.
            onClick: () => askAssistant(id, name, 'create'),
          },
          {
            label: t('templates.edit.changeWithAssistant'),
            icon: Sparkles,
            onClick: () => askAssistant(id, name, 'edit'),
          },
          { label: t('templates.existing.title'), icon: BookOpen, onClick: () => setAsked('project') },
          { label: t('templates.edit.copy'), icon: Copy, onClick: signedIn(() => void copying.run()) },
          {
            label: t('common.delete'),
            icon: Trash2,
            variant: 'destructive',
            onClick: signedIn(() => setAsked('delete')),
          },
        ]}
      />
      {asked === 'project' && (
        <NovelEntryDialog
          title={t('templates.existing.title')}
          description={t('templates.existing.hint')}
          reference={{ type: 'template', templateId: id, label: name }}
          prompt={t('templates.existing.prompt')}
          onClose={() => setAsked(undefined)}
        />
      )}
      <ConfirmDialog
        open={asked === 'delete'}
        title={t('templates.delete.title', { name })}
        description={t('templates.delete.message')}
        confirmLabel={t('common.delete')}
        cancelLabel={t('common.cancel')}
        pending={deleting.isPending}
        error={deleting.error}
        onConfirm={() => void deleting.run()}
        onCancel={() => setAsked(undefined)}
      />
    </>
  )
}
