/*
 * Gathers what the sidebar shows from the auth and account stores, the home snapshot and the
 * router, and hands it to `SidebarView` as plain props. The popover's open state is held here,
 * because both the view and the popover's own close button change it. Whether the author is signed
 * in decides which of log-out and log-in the popover is given, so it gets exactly one of them.
 */
import { useNavigate, useRouter } from '@tanstack/react-router'
import { type ReactNode, useEffect, useState } from 'react'
import { useAccountStore } from '../../account/account-store.ts'
import { useAuthStore } from '../../account/auth-store.ts'
import { useHomeSnapshot } from '../../data/use-home-snapshot.ts'
import { useTranslation } from '../../i18n/use-translation.ts'
import { useAppModalsStore } from '../../stores/app-modals-store.ts'
import { selectRecentProjects } from '../../stores/recent-projects.ts'
import { AccountPopover } from '../account/account-popover.tsx'
import { PROJECT_PATH } from '../navigation/use-project-navigation.ts'
import { SidebarView } from './sidebar-view.tsx'

/** The sidebar with what it shows: the author's latest novels and their account. */
export function ReferenceSidebarShell({ children }: { children?: ReactNode }) {
  const { t } = useTranslation()
  const navigate = useNavigate()
  const { user, isAuthenticated, logOut, lastError, clearError } = useAuthStore()
  const openAuthModal = useAppModalsStore((modals) => modals.openAuthModal)
  const view = useAccountStore((account) => account.view)
  const [isProfileOpen, setIsProfileOpen] = useState(false)
  const recentProjects = useRecentProjects()
  // With `||` an empty name falls back to the label as well, not only a missing one.
  const displayName = user?.displayName || t('nav.localAuthor')

  // `isProfileOpen` isn't read inside, but as a dependency it makes a signed-in account refresh
  // whenever the popover opens or closes, besides on mount and on signing in.
  useEffect(() => {
    if (isAuthenticated) void useAccountStore.getState().refresh({ showLoading: false })
  }, [isAuthenticated, isProfileOpen])

  return (
    <SidebarView
      recentProjects={recentProjects}
      displayName={displayName}
      avatarUrl={user?.avatarUrl}
      isProfileOpen={isProfileOpen}
      onProfileOpenChange={(isOpen) => {
        // What went wrong earlier was said then.
        if (isOpen) clearError()
        setIsProfileOpen(isOpen)
      }}
      profile={
        <AccountPopover
          displayName={displayName}
          email={user?.email}
          avatarUrl={user?.avatarUrl}
          accountSummary={view.status === 'ready' ? view.summary : undefined}
          onClose={() => setIsProfileOpen(false)}
          onOpenSettings={() => void navigate({ to: '/settings', search: {} })}
          onLogout={isAuthenticated ? () => void logOut() : undefined}
          onLogin={isAuthenticated ? undefined : openAuthModal}
          errorKey={lastError}
        />
      }
    >
      {children}
    </SidebarView>
  )
}

/** None while there is no page that would open them. */
function useRecentProjects() {
  const { value: snapshot } = useHomeSnapshot(['novels'])
  // Without the route the list is empty, and `SidebarView` then leaves out the heading too.
  const canOpen = PROJECT_PATH in useRouter().routesByPath
  return canOpen ? selectRecentProjects(snapshot?.projects ?? []) : []
}
