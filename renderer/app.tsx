/*
 * Puts the frame, the assistant and the app's overlays around whichever route is open. The inner
 * component holds what needs an account and is rendered within the gate; the terminal overlay
 * stands beside the gate.
 */
import { Outlet } from '@tanstack/react-router'
import { registerArtifactKinds, useAssistantRail, useAssistantSidebar } from './assistant/index.ts'
import { Companion } from './companion.tsx'
import { Tours } from './guide/index.ts'
import {
  AccountAccessGate,
  AppFrame,
  AuthModal,
  CommandPalette,
  OnboardingFlow,
  TerminalOverlay,
  useAppModalsStore,
  useGlobalShortcuts,
  useSaveBeforeClosing,
} from './shell/index.ts'

// Runs when the module loads but only hands over the loader. The import itself waits until
// `loadArtifactKinds` calls it.
registerArtifactKinds(
  async () => (await import('./workspaces/references/report/artifact-kinds.tsx')).reportArtifactKinds,
)

/** The root of every route: everything that belongs to an account stands inside the gate. */
export function AccountApp() {
  // Called outside the gate, so it doesn't depend on whether `App` is mounted.
  useSaveBeforeClosing()
  return (
    <>
      <AccountAccessGate>
        <App />
      </AccountAccessGate>
      <TerminalOverlay />
    </>
  )
}

function App() {
  const { authModalOpen, closeAuthModal } = useAppModalsStore()
  useGlobalShortcuts()
  const assistant = useAssistantRail()
  const sidebarSection = useAssistantSidebar()
  return (
    <>
      <AppFrame assistant={assistant} sidebarSection={sidebarSection}>
        <Outlet />
      </AppFrame>
      <CommandPalette />
      <OnboardingFlow />
      <Tours />
      <Companion />
      {authModalOpen && <AuthModal onClose={closeAuthModal} />}
    </>
  )
}
