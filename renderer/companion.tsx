import { useEffect, useState } from 'react'
import { followPetOfOtherWindows, usePetStore } from './pet/index.ts'
import { lateView } from './shell/index.ts'

const AwakeCompanion = lateView(async () => (await import('./awake-companion.tsx')).AwakeCompanion)

/** The writing pet, once the author has switched it on. */
export function Companion() {
  useState(() => usePetStore.getState().restorePet())
  useEffect(followPetOfOtherWindows, [])
  return usePetStore(({ preferences }) => preferences.enabled) && <AwakeCompanion />
}
