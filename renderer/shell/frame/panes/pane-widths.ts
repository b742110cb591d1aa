import { create } from 'zustand'

interface PaneLimits {
  storageKey: string
  initial: number
  min: number
  max: number
}

/** All in CSS pixels. In the smallest window the main content keeps its minimum beside both panes. */
export const SIDEBAR: PaneLimits = {
  storageKey: 'quillVane_sidebarWidth',
  initial: 220,
  min: 180,
  max: 360,
}
export const ASSISTANT_RAIL: PaneLimits = {
  storageKey: 'quillVane_assistantRailWidth',
  initial: 400,
  min: 320,
  max: 640,
}
/** What lies open beside a conversation, on the assistant's own page. */
export const DOCK: PaneLimits = {
  storageKey: 'quillVane_dockWidth',
  initial: 420,
  min: 320,
  max: 720,
}
export const MINIMUM_MAIN_WIDTH = 560

export const clamp = (value: number, min: number, max: number) => Math.min(Math.max(value, min), max)

export function readStoredPaneWidth({ storageKey, initial, min, max }: PaneLimits): number {
  const stored = Number.parseInt(localStorage.getItem(storageKey) ?? '', 10)
  return Number.isNaN(stored) ? initial : clamp(stored, min, max)
}

/** In a novel, where chapters have a rail of their own, the sidebar is folded until the author wants it there, too. */
const ROOMS = {
  page: { key: 'quillVane_sidebarCollapsed', isCollapsedAtFirst: false },
  novel: { key: 'quillVane_writingSidebarCollapsed', isCollapsedAtFirst: true },
}
type Room = keyof typeof ROOMS

function readCollapsed(room: Room): boolean {
  const { key, isCollapsedAtFirst } = ROOMS[room]
  return (localStorage.getItem(key) ?? String(isCollapsedAtFirst)) === 'true'
}

interface PaneWidths {
  sidebarWidth: number
  room: Room
  /** In this room. */
  isSidebarCollapsed: boolean
  /** Nothing is shown but the page. */
  isPageAlone: boolean
  assistantRailWidth: number
  dockWidth: number
  enterRoom: (room: Room) => void
  setPageAlone: (isPageAlone: boolean) => void
  setSidebarWidth: (width: number) => void
  setSidebarCollapsed: (isCollapsed: boolean) => void
  setAssistantRailWidth: (width: number) => void
  setDockWidth: (width: number) => void
}

/** How wide the author has made each pane, also after a restart. A narrow window may show it narrower. */
export const usePaneWidthsStore = create<PaneWidths>()((set, get) => {
  const keep = ({ storageKey }: PaneLimits, width: number) => {
    localStorage.setItem(storageKey, String(Math.round(width)))
    return Math.round(width)
  }
  return {
    sidebarWidth: readStoredPaneWidth(SIDEBAR),
    room: 'page',
    isSidebarCollapsed: readCollapsed('page'),
    isPageAlone: false,
    assistantRailWidth: readStoredPaneWidth(ASSISTANT_RAIL),
    dockWidth: readStoredPaneWidth(DOCK),
    enterRoom: (room) => set({ room, isSidebarCollapsed: readCollapsed(room) }),
    setPageAlone: (isPageAlone) => set({ isPageAlone }),
    setSidebarWidth: (width) => set({ sidebarWidth: keep(SIDEBAR, width) }),
    setSidebarCollapsed(isSidebarCollapsed) {
      localStorage.setItem(ROOMS[get().room].key, String(isSidebarCollapsed))
      set({ isSidebarCollapsed })
    },
    setAssistantRailWidth: (width) => set({ assistantRailWidth: keep(ASSISTANT_RAIL, width) }),
    setDockWidth: (width) => set({ dockWidth: keep(DOCK, width) }),
  }
})
