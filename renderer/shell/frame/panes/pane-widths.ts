import { create } from 'zustand'

export interface PaneLimits {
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
export const MINIMUM_MAIN_WIDTH = 560

export const clamp = (value: number, min: number, max: number) => Math.min(Math.max(value, min), max)

export function readStoredPaneWidth({ storageKey, initial, min, max }: PaneLimits): number {
  const stored = Number.parseInt(localStorage.getItem(storageKey) ?? '', 10)
  return Number.isNaN(stored) ? initial : clamp(stored, min, max)
}

const COLLAPSED_KEY = 'quillVane_sidebarCollapsed'

interface PaneWidths {
  sidebarWidth: number
  isSidebarCollapsed: boolean
  assistantRailWidth: number
  setSidebarWidth: (width: number) => void
  setSidebarCollapsed: (isCollapsed: boolean) => void
  setAssistantRailWidth: (width: number) => void
}

/** How wide the author has made each pane, also after a restart. A narrow window may show it narrower. */
export const usePaneWidthsStore = create<PaneWidths>()((set) => {
  const keep = ({ storageKey }: PaneLimits, width: number) => {
    localStorage.setItem(storageKey, String(Math.round(width)))
    return Math.round(width)
  }
  return {
    sidebarWidth: readStoredPaneWidth(SIDEBAR),
    isSidebarCollapsed: localStorage.getItem(COLLAPSED_KEY) === 'true',
    assistantRailWidth: readStoredPaneWidth(ASSISTANT_RAIL),
    setSidebarWidth: (width) => set({ sidebarWidth: keep(SIDEBAR, width) }),
    setSidebarCollapsed(isSidebarCollapsed) {
      localStorage.setItem(COLLAPSED_KEY, String(isSidebarCollapsed))
      set({ isSidebarCollapsed })
    },
    setAssistantRailWidth: (width) => set({ assistantRailWidth: keep(ASSISTANT_RAIL, width) }),
  }
})
