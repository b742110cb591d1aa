import { type ArtifactTabRef, tabKey } from '../../artifact-kinds.ts'

export interface DockTab {
  /** The key of `ref`. */
  id: string
  ref: ArtifactTabRef
  /** Grows with every opening. */
  seq: number
}

/** What stands open beside one conversation. Without an active tab its novel is shown. */
export interface DockTabsState {
  tabs: readonly DockTab[]
  activeTabId: string | null
}

export const NO_TABS: DockTabsState = { tabs: [], activeTabId: null }
export const DOCK_TAB_CAP = 12

/** Shows it in front: in the tab that it has already, else in a new one, for which the one unused longest may go. */
export function openTab(
  { tabs, activeTabId }: DockTabsState,
  ref: ArtifactTabRef,
  seq: number,
): DockTabsState {
  const id = tabKey(ref)
  const tab = { id, ref, seq }
  const known = tabs.findIndex((one) => one.id === id)
  if (known >= 0) return { tabs: tabs.with(known, tab), activeTabId: id }
  const [oldest] =
    tabs.length < DOCK_TAB_CAP
      ? []
      : tabs.filter((one) => one.id !== activeTabId).toSorted((one, other) => one.seq - other.seq)
  return { tabs: [...tabs.filter((one) => one !== oldest), tab], activeTabId: id }
}

/** What a tab shows may get another title while it stands open. */
export function retitleTab({ tabs, activeTabId }: DockTabsState, id: string, title: string): DockTabsState {
  return {
    tabs: tabs.map((tab) => (tab.id === id ? { ...tab, ref: { ...tab.ref, title } } : tab)),
    activeTabId,
  }
}

/** The tab to the right takes its place in front, else the one to the left. */
export function closeTab(state: DockTabsState, id: string): DockTabsState {
  const place = state.tabs.findIndex((tab) => tab.id === id)
  if (place < 0) return state
  const tabs = state.tabs.toSpliced(place, 1)
  const next = tabs[place] ?? tabs[place - 1]
  return { tabs, activeTabId: state.activeTabId === id ? (next?.id ?? null) : state.activeTabId }
}
