import { useEffect } from 'react'
import { create } from 'zustand'
import { accountStorage } from '../../../shell/index.ts'
import { type ArtifactTabRef, tabKey } from '../../artifact-kinds.ts'
import { closeTab, type DockTabsState, NO_TABS, openTab, retitleTab } from './tabs.ts'

interface DockState {
  dockTabsBySession: Readonly<Record<string, DockTabsState>>
  /** The author has folded the dock away. */
  isCollapsed: boolean
  openArtifactTab: (sessionId: string, ref: ArtifactTabRef) => void
  closeArtifactTab: (sessionId: string, id: string) => void
  /** In every conversation beside which it lies open. */
  retitleArtifact: (id: string, title: string) => void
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
    retitleArtifact: (id, title) =>
      set(({ dockTabsBySession: all }) => ({
        dockTabsBySession: Object.fromEntries(
          Object.entries(all).map(([sessionId, state]) => [sessionId, retitleTab(state, id, title)]),
        ),
      })),
    focusArtifactTab: (sessionId, activeTabId) => change(sessionId, ({ tabs }) => ({ tabs, activeTabId })),
    setDockCollapsed(isCollapsed) {
      accountStorage.setItem(COLLAPSED_KEY, String(isCollapsed))
      set({ isCollapsed })
    },
  }
})

export const useDockTabs = (sessionId: string): DockTabsState =>
  useDockStore(({ dockTabsBySession }) => dockTabsBySession[sessionId] ?? NO_TABS)

/** A tab keeps the title that was known when it was opened, until its viewer knows a newer one. */
export function useCurrentTitle(ref: ArtifactTabRef, title: string | undefined): void {
  const retitleArtifact = useDockStore((dock) => dock.retitleArtifact)
  const id = tabKey(ref)
  const isNew = title !== undefined && title !== ref.title
  useEffect(() => {
    if (isNew) retitleArtifact(id, title)
  }, [isNew, id, title, retitleArtifact])
}
