import { Outlet } from '@tanstack/react-router'
import { useEffect } from 'react'
import {
  AccountAccessGate,
  AppFrame,
  AuthModal,
  CommandPalette,
  OnboardingFlow,
  useAppModalsStore,
  useAppPreferencesStore,
  useGlobalShortcuts,
  useSaveBeforeClosing,
} from './shell/index.ts'

/** The root of every route: everything that belongs to an account stands inside the gate. */
export function AccountApp() {
  useSaveBeforeClosing()
  return (
    <AccountAccessGate>
      <App />
    </AccountAccessGate>
  )
}

function App() {
  const { authModalOpen, closeAuthModal } = useAppModalsStore()
  const loadPreferences = useAppPreferencesStore(({ load }) => load)
  useEffect(() => void loadPreferences(), [loadPreferences])
  useGlobalShortcuts()
  return (
    <>
      <AppFrame>
        <Outlet />
      </AppFrame>
      <CommandPalette />
      <OnboardingFlow />
      {authModalOpen && <AuthModal onClose={closeAuthModal} />}
    </>
  )
}
