/*
 * Lets somebody write or change the comment of one note, for the popover as well as the drawer.
 * Typing goes through `write`, which sets the field and mirrors the words to the store of unsaved
 * notes, so the form can go away without losing them. A save that succeeds closes the form. Escape
 * closes it and leaves the store alone, while the cancel button drops the entry first.
 */
import { Trash2 } from 'lucide-react'
import { type FormEvent, type KeyboardEvent, useEffect, useRef, useState } from 'react'
import { MAX_NOTE_COMMENT } from '../../../../../shared/research/index.ts'
import { Button, isImeKeyEvent } from '../../../../kit/index.ts'
import {
  ErrorState,
  hidesNews,
  RequiredTextarea,
  useAction,
  useTranslation,
} from '../../../../shell/index.ts'
import type { NoteDraft, ReportReading } from './report-reading.ts'
import { dropUnsavedNote, keepUnsavedNote, unsavedNotes } from './unsaved-notes.ts'
import { commentOf } from './use-report-notes.ts'

interface ReportNoteEditorProps {
  draft: NoteDraft
  reading: Pick<ReportReading, 'reportId' | 'notes' | 'saveNote'>
  /** Asks first. */
  onRemove?: () => void
  onClose: () => void
}

/** What somebody writes beside a passage. Only "Cancel" gives it up. */
export function ReportNoteEditor({ draft, reading, onRemove, onClose }: ReportNoteEditorProps) {
  const { t } = useTranslation()
  const { reportId, notes, saveNote } = reading
  // Read once, when the form appears: typing changes this same store, and that must not reset the
  // field.
  const [begun] = useState(() => unsavedNotes(reportId).find(({ id }) => id === draft.id))
  const [comment, setComment] = useState(begun?.comment ?? draft.comment)
  const stored = commentOf(notes, draft.id)
  /** What stood there when its author began. Another window may have saved other words since. */
  const [opened] = useState(begun?.before ?? stored)
  const unseen = hidesNews(opened, comment, stored) ? stored : undefined
  const field = useRef<HTMLTextAreaElement>(null)
  // Its passage is seen, and must stay where it is.
  useEffect(() => field.current?.focus({ preventScroll: true }), [])
  const save = useAction(async () => {
    // An undefined result means that another comment was found and nothing was saved. The form
    // then stays open, and since `notes` has the other words by then, the next attempt passes
    // those as `stored`.
    if (await saveNote({ ...draft, comment }, stored)) onClose()
  }, 'reportReader.noteSaveFailed')

  const write = (text: string) => {
    setComment(text)
    // Blank text or the stored comment leaves nothing to keep: with "a" stored, "ab" makes an
    // entry and going back to "a" removes it. `before` stays what it was at the beginning, so that
    // a form opened again compares with the same words.
    if (text.trim() === '' || text === stored) dropUnsavedNote(reportId, draft.id)
    else keepUnsavedNote(reportId, { ...draft, comment: text, before: opened })
  }
  const submit = (event: FormEvent) => {
    event.preventDefault()
    // The keyboard shortcut submits without the button, so this check is what stops a second save
    // during the first.
    if (!save.isPending) void save.run()
  }
  const press = (event: KeyboardEvent<HTMLFormElement>) => {
    // Has to come first: while an input method is composing, Enter and Escape belong to it and
    // must neither save nor close.
    if (isImeKeyEvent(event)) return
    if (event.key === 'Enter' && (event.ctrlKey || event.metaKey)) {
      event.preventDefault()
      event.currentTarget.requestSubmit()
    }
    if (event.key !== 'Escape') return
    // Stopped even while a save is pending, so that nothing further out closes on the same key.
    event.stopPropagation()
    if (!save.isPending) onClose()
  }
  return (
    <form className="grid gap-2" onKeyDown={press} onSubmit={submit}>
      <RequiredTextarea
        ref={field}
        label={t('reportReader.noteText')}
        isLabelHidden
        placeholder={t('reportReader.notePlaceholder')}
        width="100%"
        rows={3}
        maxLength={MAX_NOTE_COMMENT}
        value={comment}
        {...(unseen !== undefined && { unseen })}
        isDisabled={save.isPending}
        onChange={write}
      />
      {save.error && <ErrorState>{save.error}</ErrorState>}
      <div className="flex items-center gap-1">
        <Button
          variant="primary"
          size="sm"
          type="submit"
          label={t('common.save')}
          isLoading={save.isPending}
        />
        <Button
          variant="ghost"
          size="sm"
          label={t('common.cancel')}
          isDisabled={save.isPending}
          onClick={() => {
            dropUnsavedNote(reportId, draft.id)
            onClose()
          }}
        />
        {onRemove && (
          <Button
            variant="ghost"
            size="sm"
            isIconOnly
            icon={Trash2}
            label={t('reportReader.removeNote')}
            isDisabled={save.isPending}
            className="ms-auto"
            onClick={onRemove}
          />
        )}
      </div>
    </form>
  )
}
