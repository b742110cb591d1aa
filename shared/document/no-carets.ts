import type { Provider } from '@lexical/yjs'

const nothing = () => {}

/** For editors that share a document and show nobody else's caret. */
export const NO_CARETS: Provider['awareness'] = {
  getLocalState: () => null,
  getStates: () => new Map(),
  on: nothing,
  off: nothing,
  setLocalState: nothing,
  setLocalStateField: nothing,
}
