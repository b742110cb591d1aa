import { type RefObject, useEffect, useState } from 'react'
import { followMoves, scrollOwnerOf, visiblePartOf } from '../scroll-owner.ts'
import { bodyOf, type NoteAnchor, selectionAnchor, textMap, wordsOfPassage } from './text-map.ts'

export interface ReportSelection {
  anchor: NoteAnchor
  /** In paragraphs. */
  text: string
  /** Of the toolbar, in the window. */
  left: number
  top: number
}

const TOOLBAR_PX = 80
const GAP_PX = 8

/** What the reader has selected in this section, as long as any of it is seen. */
export function useReportSelection(rootRef: RefObject<HTMLElement | null>): ReportSelection | undefined {
  const [selection, setSelection] = useState<ReportSelection>()
  useEffect(() => {
    const look = () => setSelection(readSelection(rootRef.current))
    return followMoves(look, 'selectionchange')
  }, [rootRef])
  return selection
}

function readSelection(root: HTMLElement | null): ReportSelection | undefined {
  const body = bodyOf(root)
  const selected = window.getSelection()
  if (!body || !selected || selected.isCollapsed || selected.rangeCount === 0) return undefined
  const range = selected.getRangeAt(0).cloneRange()
  if (!body.contains(range.startContainer) || !endsWithin(body, range)) return undefined

  const owner = scrollOwnerOf(body)
  const view = visiblePartOf(owner)
  const line = [...range.getClientRects()].find(
    ({ top, bottom, width }) => width > 0 && bottom > view.top && top < view.bottom,
  )
  if (!line) return undefined
  const map = textMap(body)
  const anchor = selectionAnchor(map, range)
  if (!anchor) return undefined
  const above = line.top - TOOLBAR_PX / 2 - 2
  return {
    anchor,
    text: wordsOfPassage(map, anchor),
    left: Math.min(Math.max(line.right - TOOLBAR_PX, GAP_PX), window.innerWidth - TOOLBAR_PX - GAP_PX),
    top: above >= view.top + GAP_PX ? above : line.bottom + GAP_PX,
  }
}

/** Three clicks on the last paragraph select up to the start of the next text: that much is cut off. */
function endsWithin(body: HTMLElement, range: Range): boolean {
  if (body.contains(range.endContainer)) return true
  const beyond = range.cloneRange()
  beyond.setStart(body, body.childNodes.length)
  if (beyond.toString().trim() !== '') return false
  range.setEnd(body, body.childNodes.length)
  return true
}
