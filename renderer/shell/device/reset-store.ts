import { create } from 'zustand'

interface LocalDataResetState {
  /** The device is being cleared: whatever is typed from now on would be lost. */
  terminal: boolean
  enterTerminalReset: () => void
}

export const useLocalDataResetStore = create<LocalDataResetState>()((set) => ({
  terminal: false,
  enterTerminalReset: () => set({ terminal: true }),
}))
