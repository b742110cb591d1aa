/*
 * Holds one flag for each of two dialogs, creating a novel and signing in; they are independent,
 * so opening one leaves the other as it is.
 */
import { create } from 'zustand'

interface AppModals {
  createNovelModalOpen: boolean
  authModalOpen: boolean
  openCreateNovelModal: () => void
  closeCreateNovelModal: () => void
  openAuthModal: () => void
  closeAuthModal: () => void
}

/** The dialogs that any place in the application can open. */
export const useAppModalsStore = create<AppModals>()((set) => ({
  createNovelModalOpen: false,
  authModalOpen: false,
  openCreateNovelModal: () => set({ createNovelModalOpen: true }),
  closeCreateNovelModal: () => set({ createNovelModalOpen: false }),
  openAuthModal: () => set({ authModalOpen: true }),
  closeAuthModal: () => set({ authModalOpen: false }),
}))
