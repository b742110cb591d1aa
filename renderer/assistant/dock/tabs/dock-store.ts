import { create } from 'zustand'
import { accountStorage } from '../../../shell/index.ts'
import type { ArtifactTabRef } from './artifact.ts'
import { closeTab, type DockTabsState, NO_TABS, openTab } from './tabs.ts'

interface DockState {
  dockTabsBySession: Readonly<Record<string, DockTabsState>>
  /** The author has folded the dock away. */
  isCollapsed: boolean
  openArtifactTab: (sessionId: string, ref: ArtifactTabRef) => void
  closeArtifactTab: (sessionId: string, id: string) => void
  /** Null shows the novel. */
  focusArtifactTab: (sessionId: string, id: string | null) => void
  setDockCollapsed: (isCollapsed: boolean) => void
}

const COLLAPSED_KEY = 'quillVane_dockCollapsed'

/** What lies open beside each conversation, for as long as the page is there. */
export const useDockStore = create<DockState>()((set) => {
  let opened = 0
  const change = (sessionId: string, next: (state: DockTabsState) => DockTabsState) =>
    set(({ dockTabsBySession: all }) => ({
      dockTabsBySession: { ...all, [sessionId]: next(all[sessionId] ?? NO_TABS) },
    }))
  return {
    dockTabsBySession: {},
    isCollapsed: accountStorage.getItem(COLLAPSED_KEY) === 'true',
    openArtifactTab: (sessionId, ref) => change(sessionId, (state) => openTab(state, ref, ++opened)),
    closeArtifactTab: (sessionId, id) => change(sessionId, (state) => closeTab(state, id)),
    focusArtifactTab: (sessionId, activeTabId) => change(sessionId, ({ tabs }) => ({ tabs, activeTabId })),
    setDockCollapsed(isCollapsed) {
      accountStorage.setItem(COLLAPSED_KEY, String(isCollapsed))
      set({ isCollapsed })
    },
  }
})

export const useDockTabs = (sessionId: string): DockTabsState =>
  useDockStore(({ dockTabsBySession }) => dockTabsBySession[sessionId] ?? NO_TABS)
