import type { Provider } from '@lexical/yjs'
import * as Y from 'yjs'

type Awareness = Provider['awareness']
type Caret = ReturnType<Awareness['getLocalState']>

/**
 * Remembers the caret by the characters around it, so that it stays among them when others write before it or
 * a step of the history is taken back. Nobody else sees it. Where others write at the caret itself, it goes on to the end of
 * that, unless its author is typing: then it stays behind their last letter.
 */
export function ownCaret(documentOf: () => Y.Doc, isTyping: () => boolean): Awareness {
  let own: Caret = {
    anchorPos: null,
    focusPos: null,
    focusing: true,
    name: '',
    color: '',
    awarenessData: {},
  }
  /** For while its author is typing. */
  let behindLetter: Caret = own
  return {
    getLocalState: () => (isTyping() ? behindLetter : own),
    setLocalState: (state) => {
      own = state
      behindLetter = state
      if (!state?.anchorPos || !Y.compareRelativePositions(state.anchorPos, state.focusPos)) return
      const place = Y.createAbsolutePositionFromRelativePosition(state.anchorPos, documentOf())
      if (!place) return
      const letter = Y.createRelativePositionFromTypeIndex(place.type, place.index, -1)
      behindLetter = { ...state, anchorPos: letter, focusPos: letter }
    },
    setLocalStateField: () => {},
    getStates: () => new Map(),
    on: () => {},
    off: () => {},
  }
}
