import { Outlet } from '@tanstack/react-router'
import { AccountAccessGate, AuthModal, useAppModalsStore } from './shell/index.ts'

/** The root of every route: everything that belongs to an account stands inside the gate. */
export function AccountApp() {
  return (
    <AccountAccessGate>
      <App />
    </AccountAccessGate>
  )
}

function App() {
  const { authModalOpen, closeAuthModal } = useAppModalsStore()
  return (
    <>
      <Outlet />
      {authModalOpen && <AuthModal onClose={closeAuthModal} />}
    </>
  )
}
