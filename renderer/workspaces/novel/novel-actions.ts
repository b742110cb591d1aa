import { createContext, useContext } from 'react'

/** What can be done with the whole novel, from any of its rooms. */
export interface NovelActions {
  edit: () => void
  export: () => void
  delete: () => void
}

const missing = () => {
  throw new Error('No novel is open')
}

export const NovelActionsContext = createContext<NovelActions>({
  edit: missing,
  export: missing,
  delete: missing,
})

export const useNovelActions = (): NovelActions => useContext(NovelActionsContext)
