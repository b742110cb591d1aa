import { useCanGoBack, useRouter } from '@tanstack/react-router'
import type { ReactNode } from 'react'
import { NotificationCenter } from '../notifications/notification-center.tsx'
import { useCanGoForward } from '../stores/use-can-go-forward.ts'
import { usePaneWidthsStore } from './panes/pane-widths.ts'
import { ReferenceSidebarShell } from './sidebar/reference-sidebar-shell.tsx'
import { SidebarLayout } from './sidebar/sidebar-layout.tsx'
import { SidebarResizeHandle } from './sidebar/sidebar-resize-handle.tsx'
import { useSidebarWidthPreview } from './sidebar/use-sidebar-width-preview.ts'
import { WindowToolbar } from './sidebar/window-toolbar.tsx'
import { usePageFocus } from './use-page-focus.ts'
import { usePageScroll } from './use-page-scroll.ts'

/** Everything around the page that the author is on. */
export function AppFrame({ children }: { children: ReactNode }) {
  const { history } = useRouter()
  const canGoBack = useCanGoBack()
  const canGoForward = useCanGoForward()
  usePageScroll()
  usePageFocus()
  const { sidebarWidth, isSidebarCollapsed, setSidebarCollapsed, assistantRailWidth } = usePaneWidthsStore()
  const { frameRef, ...preview } = useSidebarWidthPreview({
    assistantWidth: assistantRailWidth,
    railDocked: false,
  })
  return (
    <SidebarLayout
      ref={frameRef}
      collapsed={isSidebarCollapsed}
      onCollapsedChange={setSidebarCollapsed}
      expandedWidth={sidebarWidth}
      toolbar={
        <WindowToolbar
          canGoBack={canGoBack}
          canGoForward={canGoForward}
          onBack={() => history.back()}
          onForward={() => history.forward()}
        />
      }
      notifications={<NotificationCenter />}
      sidebar={<ReferenceSidebarShell />}
      resizeHandle={<SidebarResizeHandle {...preview} />}
    >
      {children}
    </SidebarLayout>
  )
}
