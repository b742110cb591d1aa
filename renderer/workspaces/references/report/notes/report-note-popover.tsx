/*
 * Places the editor for a new note under its passage and keeps it there. A layout effect finds the
 * passage from the draft's anchor, marks it, scrolls until there is room, and then positions the
 * panel on each move or resize. The panel is a portal in the document body, so its coordinates are
 * those of the window. Leaving undoes the mark, the listeners and the added padding together.
 */
import { type RefObject, useLayoutEffect, useRef } from 'react'
import { createPortal } from 'react-dom'
import { observeResize } from '../../../../kit/index.ts'
import { useTranslation } from '../../../../shell/index.ts'
import { followMoves, scrollOwnerOf, visiblePartOf } from '../scroll-owner.ts'
import { markRanges } from './highlights.ts'
import { ReportNoteEditor } from './report-note-editor.tsx'
import type { NoteDraft, ReportReading } from './report-reading.ts'
import { bodyOf, noteRange, textMap } from './text-map.ts'

interface ReportNotePopoverProps {
  rootRef: RefObject<HTMLElement | null>
  draft: NoteDraft
  reading: ReportReading
  onClose: () => void
}

const GAP_PX = 10
const EDGE_PX = 12

/** The field for a new note, right below its passage. */
export function ReportNotePopover({ rootRef, draft, reading, onClose }: ReportNotePopoverProps) {
  const { t } = useTranslation()
  const panel = useRef<HTMLDivElement>(null)
  useLayoutEffect(() => {
    const body = bodyOf(rootRef.current)
    const { current } = panel
    const range = body && noteRange(textMap(body), draft)
    if (!range || !current) return
    const unmark = markRanges('report-draft', [range])
    const owner = scrollOwnerOf(body)
    // Runs before `place`, which caps the panel's height to the room there is: measured after
    // that, the panel would seem to fit and nothing would scroll.
    const closeRoom = makeRoom(range, current, owner, body.closest<HTMLElement>('.report-workbench'))
    const place = () => {
      const view = visiblePartOf(owner)
      const { left, bottom } = range.getBoundingClientRect()
      const rightmost = window.innerWidth - current.offsetWidth - EDGE_PX
      // Kept inside the window: at a width of 1000 with a panel of 400, `rightmost` is 588, so a
      // passage starting at 700 gets its panel at 588.
      current.style.left = `${Math.min(Math.max(left, EDGE_PX), rightmost)}px`
      current.style.top = `${bottom + GAP_PX}px`
      // Never below 0, since CSS ignores a negative maximum and the former one would stay.
      current.style.maxHeight = `${Math.max(0, view.bottom - bottom - GAP_PX - EDGE_PX)}px`
      // Not hidden, or it would lose the caret, and the next words with it.
      const isAway = bottom < view.top || bottom > view.bottom - 40
      current.style.opacity = isAway ? '0' : ''
      current.style.pointerEvents = isAway ? 'none' : ''
    }
    place()
    const stops = [followMoves(place), observeResize(body, place), unmark, closeRoom]
    return () => {
      for (const stop of stops) stop()
    }
  }, [rootRef, draft])
  return createPortal(
    <div ref={panel} role="dialog" aria-label={t('reportReader.addNote')} className="note-popover">
      <ReportNoteEditor draft={draft} reading={reading} onClose={onClose} />
    </div>,
    document.body,
  )
}

/** Scrolls until the field fits below its passage; at the report's end there may have to be more to scroll. */
function makeRoom(
  range: Range,
  panel: HTMLElement,
  owner: HTMLElement | undefined,
  workbench: HTMLElement | null,
): () => void {
  const surface = owner ?? document.scrollingElement
  const { bottom } = range.getBoundingClientRect()
  // With the passage ending at 700, a panel of 150 and a view ending at 800, 700 + 150 + 10 + 12 -
  // 800 leaves 72 to scroll.
  const shortage = bottom + panel.offsetHeight + GAP_PX + EDGE_PX - visiblePartOf(owner).bottom
  if (shortage <= 0 || !surface) return () => {}
  const left = surface.scrollHeight - surface.clientHeight - surface.scrollTop
  // The inline value, not the computed one: putting back an empty string hands the padding to the
  // stylesheet again.
  const before = workbench?.style.paddingBottom ?? ''
  if (workbench && left < shortage) {
    const padding = Number.parseFloat(getComputedStyle(workbench).paddingBottom)
    // If 30 of those 72 can still be scrolled, the padding grows by 42. It has to grow before the
    // scroll below, which would otherwise stop at the old end.
    workbench.style.paddingBottom = `${padding + shortage - left}px`
  }
  surface.scrollBy({ top: shortage, behavior: 'instant' })
  return () => {
    if (workbench) workbench.style.paddingBottom = before
  }
}
