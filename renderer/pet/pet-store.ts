import { create } from 'zustand'
import { parsedJson } from '../../shared/json.ts'
import { accountStorage } from '../shell/index.ts'
import { normalizePetPreferences, type PetPreferences } from './preferences.ts'

const KEY = 'quillVane_pet'

interface PetState {
  preferences: PetPreferences
  /** The author has hidden all but the prose, or all but one paragraph. */
  writingFocus: boolean
  patch: (changes: Partial<PetPreferences>) => void
  setWritingFocus: (isFocused: boolean) => void
  /** Takes what is stored for the account; their storage is not there before they are known. */
  restorePet: () => void
}

const readStored = () => normalizePetPreferences(parsedJson(accountStorage.getItem(KEY) ?? ''))

export const usePetStore = create<PetState>()((set) => ({
  preferences: normalizePetPreferences(undefined),
  writingFocus: false,
  patch(changes) {
    // Another window may have changed the rest a moment ago.
    const preferences = normalizePetPreferences({ ...readStored(), ...changes })
    set({ preferences })
    try {
      accountStorage.setItem(KEY, JSON.stringify(preferences))
    } catch (error) {
      console.error('The pet could not be kept:', error)
    }
  },
  setWritingFocus: (writingFocus) => set({ writingFocus }),
  restorePet: () => set({ preferences: readStored() }),
}))

/** The pet is the same in all windows. */
export function followPetOfOtherWindows(): () => void {
  const follow = ({ key }: StorageEvent) => {
    if (key === null || key.endsWith(`:${KEY}`)) usePetStore.getState().restorePet()
  }
  window.addEventListener('storage', follow)
  return () => window.removeEventListener('storage', follow)
}
