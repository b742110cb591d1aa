/*
 * Offers a toolbar for the text selected in one section, and paints and opens the notes that
 * section already has. The selection comes with an anchor, which becomes a draft for the popover,
 * and with its words, which go to the chat. Separately, `useNoteMarks` turns the anchors of saved
 * notes into ranges, and both the marking and the click test read those ranges from one ref.
 */
import { MessageSquareQuote, StickyNote } from 'lucide-react'
import { type RefObject, useLayoutEffect, useMemo, useRef, useState } from 'react'
import { createPortal } from 'react-dom'
import type { ReportNote, ReportPlace } from '../../../../../shared/research/index.ts'
import { Button } from '../../../../kit/index.ts'
import { useTranslation } from '../../../../shell/index.ts'
import { markRanges } from './highlights.ts'
import { ReportNotePopover } from './report-note-popover.tsx'
import type { NoteDraft, ReportReading } from './report-reading.ts'
import { bodyOf, noteRange, textMap } from './text-map.ts'
import { unsavedNotes } from './unsaved-notes.ts'
import { useReportSelection } from './use-report-selection.ts'

interface ReportSelectionToolsProps {
  rootRef: RefObject<HTMLElement | null>
  sectionId: ReportPlace
  reading: ReportReading
  /** The Markdown that is drawn below. */
  content: string
}

/** Notes beside the passages of one section, and what a reader can do with what they select. */
export function ReportSelectionTools({ rootRef, sectionId, reading, content }: ReportSelectionToolsProps) {
  const { t } = useTranslation()
  const selection = useReportSelection(rootRef)
  // While a draft stands here the popover is open, and no toolbar appears for another selection.
  const [draft, setDraft] = useState<NoteDraft>()
  useNoteMarks(rootRef, sectionId, reading, content)

  // The toolbar follows the selection of the window, so emptying that is also what takes the
  // toolbar away.
  const clear = () => window.getSelection()?.removeAllRanges()
  const addNote = () => {
    if (!selection) return
    const { anchor } = selection
    // Selecting the very same passage again goes on with the note begun there instead of making a
    // second one. Both ends must match: after a note on 10 to 25, selecting 10 to 24 starts a new
    // one.
    const begun = unsavedNotes(reading.reportId).find(
      (note) => note.sectionId === sectionId && note.start === anchor.start && note.end === anchor.end,
    )
    setDraft(begun ?? { id: crypto.randomUUID(), sectionId, ...anchor, comment: '' })
    // From now on the passage has a mark. Once the note is saved, the reader may have selected the next one.
    clear()
  }
  return (
    <>
      {selection &&
        !draft &&
        createPortal(
          <div
            role="toolbar"
            aria-label={t('reportReader.selectionActions')}
            className="report-toolbar"
            style={{ left: selection.left, top: selection.top }}
            onPointerDown={(event) => event.preventDefault()}
            onKeyDown={(event) => {
              if (event.key === 'Escape') clear()
            }}
          >
            <Button
              variant="ghost"
              size="sm"
              isIconOnly
              icon={StickyNote}
              label={t('reportReader.addNote')}
              onClick={addNote}
            />
            <Button
              variant="ghost"
              size="sm"
              isIconOnly
              icon={MessageSquareQuote}
              label={t('reportReader.chatSelection')}
              onClick={() => {
                // `selection.text` keeps paragraphs apart by blank lines. The anchor's quote does
                // not, as it has to equal the section's joined text.
                reading.chat(sectionId, selection.text)
                clear()
              }}
            />
          </div>,
          document.body,
        )}
      {draft && (
        <ReportNotePopover
          rootRef={rootRef}
          draft={draft}
          reading={reading}
          onClose={() => setDraft(undefined)}
        />
      )}
    </>
  )
}

/** Marks the passages that have a note, and opens it on a click. */
function useNoteMarks(
  rootRef: RefObject<HTMLElement | null>,
  sectionId: ReportPlace,
  { notes, activeNoteId, openNote }: ReportReading,
  content: string,
): void {
  // Memoized for its identity: a new array on each render would make the effects below run each
  // time.
  const own = useMemo(() => notes.filter((note) => note.sectionId === sectionId), [notes, sectionId])
  // A ref, as a change needs no render. The effects run in the order they are written, so the one
  // that fills it must stay ahead of the one that marks.
  const found = useRef<readonly { note: ReportNote; range: Range }[]>([])
  // `content` is not read here but has to be a dependency: the ranges point into text nodes drawn
  // from it, and new content can replace those.
  useLayoutEffect(() => {
    const body = bodyOf(rootRef.current)
    if (!body || own.length === 0) {
      found.current = []
      return
    }
    const map = textMap(body)
    found.current = own.flatMap((note) => {
      // A note whose words no longer stand at its place gets no range, and so neither a mark nor a
      // click.
      const range = noteRange(map, note)
      return range ? { note, range } : []
    })
  }, [rootRef, own, content])

  // Apart from the effect above, so that opening another note repaints the marks without reading
  // the section's text again.
  useLayoutEffect(() => {
    // Splits the ranges in two groups without overlap: a note is either the active one or among
    // the rest. With no active note, the second group is empty.
    const rangesOf = (isActive: boolean) =>
      found.current.flatMap(({ note, range }) => ((note.id === activeNoteId) === isActive ? range : []))
    // One colour over the other would be neither.
    const stops = [
      markRanges('report-note', rangesOf(false)),
      markRanges('report-note-active', rangesOf(true)),
    ]
    return () => {
      for (const stop of stops) stop()
    }
  }, [activeNoteId, own, content])

  // The handler reads `found.current` at the time of the click, so it need not be attached anew
  // when the notes change.
  useLayoutEffect(() => {
    const body = bodyOf(rootRef.current)
    const open = ({ target, clientX, clientY }: MouseEvent) => {
      // A link or button inside a passage keeps its own click.
      if (!(target instanceof Element) || target.closest('a, button')) return
      // Dragging over text can end in a click too. Whoever has just selected something wants the
      // toolbar, not the note beneath.
      if (window.getSelection()?.isCollapsed === false) return
      // Ranges receive no clicks, so the pointer is compared with their rectangles. Testing them
      // one by one matters for a passage that wraps: a single box around it would take in words
      // before its start and after its end. Where passages overlap, the first in the list wins.
      const hit = found.current.find(({ range }) =>
        [...range.getClientRects()].some(
          ({ left, right, top, bottom }) =>
            left <= clientX && clientX <= right && top <= clientY && clientY <= bottom,
        ),
      )
      if (hit) openNote(hit.note.id)
    }
    body?.addEventListener('click', open)
    return () => body?.removeEventListener('click', open)
  }, [rootRef, openNote])
}
