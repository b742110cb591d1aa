import { Outlet } from '@tanstack/react-router'
import { useAssistantRail } from './assistant/index.ts'
import {
  AccountAccessGate,
  AppFrame,
  AuthModal,
  CommandPalette,
  OnboardingFlow,
  useAppModalsStore,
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
  useGlobalShortcuts()
  const assistant = useAssistantRail()
  return (
    <>
      <AppFrame assistant={assistant}>
        <Outlet />
      </AppFrame>
      <CommandPalette />
      <OnboardingFlow />
      {authModalOpen && <AuthModal onClose={closeAuthModal} />}
    </>
  )
}
