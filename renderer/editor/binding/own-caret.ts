import type { Provider } from '@lexical/yjs'

/**
 * Remembers the caret by the characters around it, so that it stays among them when others write before it or
 * a step of the history is taken back. Nobody else sees it.
 */
export function ownCaret(): Provider['awareness'] {
  let own: ReturnType<Provider['awareness']['getLocalState']> = {
    anchorPos: null,
    focusPos: null,
    focusing: true,
    name: '',
    color: '',
    awarenessData: {},
  }
  return {
    getLocalState: () => own,
    setLocalState: (state) => {
      own = state
    },
    setLocalStateField: () => {},
    getStates: () => new Map(),
    on: () => {},
    off: () => {},
  }
}
