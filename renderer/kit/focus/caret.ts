import { isEditable } from './focusable.ts'

/**
 * A text that gets the focus back has its caret at the beginning: the browser forgets the old place as soon as
 * another field has had one. To be called while the text still has the focus. The answered function gives the
 * focus back by `refocus` and the caret to where it was, unless somebody has moved it meanwhile.
 */
export function keepCaret(): (refocus: () => void) => void {
  const text = document.activeElement
  const selection = document.getSelection()
  if (!text || !isEditable(text) || !selection?.rangeCount) return (refocus) => refocus()
  // A range follows the text when that changes.
  const place = selection.getRangeAt(0).cloneRange()
  return (refocus) => {
    const isForgotten = !text.contains(selection.anchorNode)
    refocus()
    if (!isForgotten || document.activeElement !== text || !text.contains(place.startContainer)) return
    selection.removeAllRanges()
    selection.addRange(place)
  }
}
