import { create } from 'zustand'
import { captureAccountStorage } from '../../../shell/index.ts'

const STORAGE_KEY = 'quillVane_firstIdea'

interface HomeDrafts {
  idea: string
  setIdea: (idea: string) => void
  /** What the author has begun to ask the assistant. */
  conversation: string
  setConversation: (conversation: string) => void
}

/**
 * What the author is writing on the home page. Signing in loads the page anew, so an idea that was written
 * before that waits in the window's own storage.
 */
export const useHomeDrafts = create<HomeDrafts>()((set) => ({
  idea: sessionStorage.getItem(STORAGE_KEY) ?? '',
  setIdea(idea) {
    if (isNobodysPage()) sessionStorage.setItem(STORAGE_KEY, idea)
    set({ idea })
  },
  conversation: '',
  setConversation: (conversation) => set({ conversation }),
}))

/** Whoever signs in takes the idea over: nobody who signs in at this window after them may find it. */
export function takeOverFirstIdea(): void {
  if (!isNobodysPage()) sessionStorage.removeItem(STORAGE_KEY)
}

/** Not the same as signed out: a page that is about to be loaded anew still belongs to its first owner. */
const isNobodysPage = () => captureAccountStorage().owner === null
