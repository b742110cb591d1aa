/*
 * Lays out the window around a page: toolbar, sidebar, notifications, banners and an optional
 * assistant column. Stored pane widths and the current window width go through
 * `resolveColumnWidths`, and the result is handed to `SidebarLayout`. The stored widths are only
 * read here, so a narrow window does not overwrite what the author chose. Folding the sidebar goes
 * back to the store through `setSidebarCollapsed`.
 */
import { useCanGoBack, useRouter } from '@tanstack/react-router'
import type { ReactNode } from 'react'
import { RootBannerSlot } from '../banners/root-banner-slot.tsx'
import { NotificationCenter } from '../notifications/notification-center.tsx'
import { useCanGoForward } from '../stores/use-can-go-forward.ts'
import { resolveColumnWidths } from './panes/column-widths.ts'
import { usePaneWidthsStore } from './panes/pane-widths.ts'
import { useWindowWidth } from './panes/use-window-width.ts'
import { ReferenceSidebarShell } from './sidebar/reference-sidebar-shell.tsx'
import { SidebarLayout } from './sidebar/sidebar-layout.tsx'
import { SidebarResizeHandle } from './sidebar/sidebar-resize-handle.tsx'
import { useSidebarWidthPreview } from './sidebar/use-sidebar-width-preview.ts'
import { WindowToolbar } from './sidebar/window-toolbar.tsx'
import { usePageFocus } from './use-page-focus.ts'
import { usePageScroll } from './use-page-scroll.ts'

interface AppFrameProps {
  /** What stands beside the page, as the window's third column. */
  assistant?: ReactNode
  /** Further rows of the sidebar, while the page beside it has some. */
  sidebarSection?: ReactNode
  children: ReactNode
}

/** Everything around the page that the author is on. */
export function AppFrame({ assistant, sidebarSection, children }: AppFrameProps) {
  const { history } = useRouter()
  const canGoBack = useCanGoBack()
  const canGoForward = useCanGoForward()
  usePageScroll()
  usePageFocus()
  // `isPageAlone` also folds the sidebar below, but is kept apart from `isSidebarCollapsed`, so
  // leaving that mode brings back the author's own choice.
  const { sidebarWidth, isSidebarCollapsed, isPageAlone, setSidebarCollapsed, assistantRailWidth } =
    usePaneWidthsStore()
  // Null, undefined or false means no third column; the main content then gives up no room to the
  // rail.
  const railDocked = Boolean(assistant)
  const { frameRef, onPreview } = useSidebarWidthPreview({ assistantWidth: assistantRailWidth, railDocked })
  // A collapsed sidebar gets 0 here, which is why `expandedWidth` then takes the stored width
  // instead. Otherwise the fitted one counts: a window of 1090 with 260 and 400 stored gives a
  // sidebar of 210.
  const columns = resolveColumnWidths(
    useWindowWidth(),
    sidebarWidth,
    assistantRailWidth,
    railDocked,
    isSidebarCollapsed,
  )
  return (
    <SidebarLayout
      ref={frameRef}
      collapsed={isSidebarCollapsed || isPageAlone}
      isPageAlone={isPageAlone}
      onCollapsedChange={setSidebarCollapsed}
      expandedWidth={isSidebarCollapsed ? sidebarWidth : columns.sidebarWidth}
      assistantWidth={columns.railWidth}
      assistant={assistant}
      toolbar={
        <WindowToolbar
          canGoBack={canGoBack}
          canGoForward={canGoForward}
          onBack={() => history.back()}
          onForward={() => history.forward()}
        />
      }
      notifications={<NotificationCenter />}
      banners={<RootBannerSlot />}
      sidebar={<ReferenceSidebarShell>{sidebarSection}</ReferenceSidebarShell>}
      resizeHandle={<SidebarResizeHandle onPreview={onPreview} />}
    >
      {children}
    </SidebarLayout>
  )
}
