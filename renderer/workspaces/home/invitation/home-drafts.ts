import { create } from 'zustand'
import { useAuthStore } from '../../../shell/index.ts'

const STORAGE_KEY = 'quillVane_firstIdea'

interface HomeDrafts {
  idea: string
  setIdea: (idea: string) => void
}

/**
 * What the author is writing on the home page. Signing in loads the page anew, so an idea that was written
 * before that waits in the window's own storage.
 */
export const useHomeDrafts = create<HomeDrafts>()((set) => ({
  idea: sessionStorage.getItem(STORAGE_KEY) ?? '',
  setIdea(idea) {
    if (useAuthStore.getState().isAuthenticated) sessionStorage.removeItem(STORAGE_KEY)
    else sessionStorage.setItem(STORAGE_KEY, idea)
    set({ idea })
  },
}))
