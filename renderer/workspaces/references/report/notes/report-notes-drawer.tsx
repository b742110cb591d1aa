/*
 * Lists the notes of a report, those begun but never saved ahead of the saved ones, and leads from
 * each to its passage. The list is built on every render from `reading.notes`, the store of
 * unsaved notes and the note being edited. A click opens the note, has its section drawn, looks
 * the passage up by its anchor and scrolls there, or remembers that it was not found. Editing
 * happens in the row itself, and removal waits for a confirmation.
 */
import { Pencil, Trash2, X } from 'lucide-react'
import { useEffect, useId, useRef, useState } from 'react'
import { REPORT_PLACES } from '../../../../../shared/research/index.ts'
import { Button, FieldStatus, Heading } from '../../../../kit/index.ts'
import { ConfirmDialog, useAction, useTranslation } from '../../../../shell/index.ts'
import { ReportNoteEditor } from './report-note-editor.tsx'
import type { NoteDraft, ReportReading } from './report-reading.ts'
import { bodyOf, noteRange, textMap } from './text-map.ts'
import { useUnsavedNotes } from './unsaved-notes.ts'

interface ReportNotesDrawerProps {
  reading: ReportReading
  /** Raised whenever a note was opened in the text. */
  focusRequest: number
  /** Draws the section in which the note stands, if it is still to come. */
  onReveal: () => void
  onClose: () => void
}

/** All notes on a report, each of which leads back to its passage. */
export function ReportNotesDrawer({ reading, focusRequest, onReveal, onClose }: ReportNotesDrawerProps) {
  const { t } = useTranslation()
  const id = useId()
  const drawer = useRef<HTMLElement>(null)
  const { notes, activeNoteId, openNote } = reading
  // Subscribes to the store, so words typed in the popover or in a row below show up here at once.
  const unsaved = useUnsavedNotes(reading.reportId)
  // A copy of the note and not just its id: a note that was never saved leaves the store as soon
  // as its field is blank, and this copy keeps its row, and with it the field, in place.
  const [edited, setEdited] = useState<NoteDraft>()
  // Filled by `jump` alone, so a note whose passage has changed bears no warning until somebody
  // clicks it.
  const [missing, setMissing] = useState<ReadonlySet<string>>(new Set())
  // The dialog is mounted only while an id stands here. Pressing the button in a row thus asks and
  // deletes nothing yet.
  const [removedId, setRemovedId] = useState<string>()

  useEffect(() => {
    // Zero means that no note was opened in the text yet; without this check the drawer would take
    // the focus as soon as it appears. A counter also tells two openings of the same note apart.
    if (focusRequest === 0) return
    // Relies on the markup of the rows: the jump button is a direct child of the current item,
    // while the buttons for editing and removal sit deeper and do not match.
    const note = drawer.current?.querySelector<HTMLElement>('[aria-current] > button')
    // The focus must not scroll by itself, so that the next line can move the list by no more than
    // it takes to show the row.
    note?.focus({ preventScroll: true })
    note?.scrollIntoView({ block: 'nearest' })
  }, [focusRequest])

  const jump = (note: NoteDraft) => {
    openNote(note.id)
    // The search below runs in this same call. The section must therefore be in the document when
    // this returns, or the note is taken for missing.
    onReveal()
    const workbench = drawer.current?.closest('.report-workbench')
    // Places count from the start of a section's own text, so the passage has to be looked up in
    // the section that the note names.
    const body = bodyOf(workbench?.querySelector(`[data-report-section="${note.sectionId}"]`))
    const range = body && noteRange(textMap(body), note)
    // Copies the set, as React compares by identity. A passage that is found again also loses its
    // earlier warning.
    setMissing((before) => {
      const next = new Set(before)
      if (range) next.delete(note.id)
      else next.add(note.id)
      return next
    })
    const isCalm = window.matchMedia('(prefers-reduced-motion: reduce)').matches
    // A range cannot scroll itself into view, so the element around its first text node does.
    // Without a range the page stays where it is.
    range?.startContainer.parentElement?.scrollIntoView({
      block: 'center',
      behavior: isCalm ? 'instant' : 'smooth',
    })
  }
  /** What was written and not saved stands in the place of what was. */
  const begun = new Map<string, NoteDraft>()
  // Whoever writes a note anew empties it first, and goes on in the same field.
  for (const note of edited ? [edited, ...unsaved] : unsaved)
    if (!notes.some(({ id: savedId }) => savedId === note.id)) begun.set(note.id, note)
  // Saved notes keep the order in which they came; only the unsaved ones are sorted, so of two in
  // one section the one starting at 12 precedes the one at 40. The map holds one entry per id, and
  // the store's version replaces the edited copy.
  const all: readonly NoteDraft[] = [...[...begun.values()].sort(byPlace), ...notes]
  return (
    <aside ref={drawer} className="report-notes" aria-labelledby={id}>
      <header className="flex items-center">
        <Heading level={3} id={id} className="grow">
          {t('reportReader.notes')}
        </Heading>
        <Button variant="ghost" size="sm" isIconOnly icon={X} label={t('common.close')} onClick={onClose} />
      </header>
      {all.length === 0 && <p className="report-supporting mt-2">{t('reportReader.notesEmpty')}</p>}
      <ul>
        {all.map((note) => {
          const isCurrent = note.id === activeNoteId
          // Also found for a saved note that has unsaved changes. Its row then shows these words
          // instead of the stored comment, with a warning.
          const written = unsaved.find(({ id: unsavedId }) => unsavedId === note.id)
          // Compared by id, because `edited` is a copy and the list may hold a newer object for
          // the same note.
          const isEdited = edited?.id === note.id
          return (
            <li key={note.id} aria-current={isCurrent || undefined}>
              <button type="button" onClick={() => jump(note)}>
                {note.sectionId !== 'body' && (
                  <span className="report-supporting">{t(`reportReader.${note.sectionId}`)}</span>
                )}
                <span className="quote">{note.quote}</span>
                {!isEdited && <span className="whitespace-pre-line">{(written ?? note).comment}</span>}
              </button>
              {written && !isEdited && (
                <FieldStatus type="warning" variant="detached" message={t('reportReader.noteUnsaved')} />
              )}
              {missing.has(note.id) && (
                <FieldStatus type="warning" variant="detached" message={t('reportReader.noteMissing')} />
              )}
              {isEdited ? (
                <div className="mt-2">
                  <ReportNoteEditor draft={note} reading={reading} onClose={() => setEdited(undefined)} />
                </div>
              ) : (
                (isCurrent || written) && (
                  <p className="note-actions">
                    <Button
                      variant="ghost"
                      size="sm"
                      icon={Pencil}
                      label={t('common.edit')}
                      onClick={() => setEdited(note)}
                    />
                    <Button
                      variant="ghost"
                      size="sm"
                      icon={Trash2}
                      label={t('reportReader.removeNote')}
                      onClick={() => setRemovedId(note.id)}
                    />
                  </p>
                )
              )}
            </li>
          )
        })}
      </ul>
      {removedId !== undefined && (
        <RemoveNote reading={reading} id={removedId} onClose={() => setRemovedId(undefined)} />
      )}
    </aside>
  )
}

/** Whatever is written, each stays where it is: a field that moves loses what an input method has begun. */
const byPlace = (one: NoteDraft, other: NoteDraft): number =>
  REPORT_PLACES.indexOf(one.sectionId) - REPORT_PLACES.indexOf(other.sectionId) ||
  one.start - other.start ||
  one.id.localeCompare(other.id)

interface RemoveNoteProps {
  reading: Pick<ReportReading, 'removeNote'>
  id: string
  onClose: () => void
}

function RemoveNote({ reading: { removeNote }, id, onClose }: RemoveNoteProps) {
  const { t } = useTranslation()
  // Closes only once the removal has succeeded. A rejection skips `onClose`, so the dialog stays
  // open and can show the error.
  const removal = useAction(async () => {
    await removeNote(id)
    onClose()
  }, 'reportReader.noteRemoveFailed')
  return (
    <ConfirmDialog
      open
      title={t('reportReader.removeNoteQuestion')}
      confirmLabel={t('reportReader.removeNote')}
      cancelLabel={t('common.cancel')}
      pending={removal.isPending}
      error={removal.error}
      onConfirm={() => void removal.run()}
      onCancel={onClose}
    />
  )
}
