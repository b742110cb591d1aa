import { PanelLeft } from 'lucide-react'
import { type CSSProperties, type ReactNode, type Ref, useLayoutEffect, useRef, useState } from 'react'
import { Button, observeResize } from '../../../kit/index.ts'
import { cn } from '../../cn.ts'
import { useTranslation } from '../../i18n/use-translation.ts'
import { mainContentWidthStore } from '../panes/main-content-width.ts'

interface SidebarLayoutProps {
  collapsed: boolean
  /** Also without the bar above the sidebar, and without the assistant. */
  isPageAlone?: boolean
  onCollapsedChange: (collapsed: boolean) => void
  expandedWidth: number
  toolbar: ReactNode
  /** Between the toolbar and the button that hides the sidebar. */
  notifications?: ReactNode
  /** In a row of their own above the page, and nothing while there are none. */
  banners?: ReactNode
  sidebar: ReactNode
  resizeHandle: ReactNode
  assistant?: ReactNode
  assistantWidth: number
  children: ReactNode
  ref?: Ref<HTMLDivElement>
}

const SIDEBAR_ID = 'app-sidebar-navigation'
const MOTION = 'duration-(--duration-medium) ease-(--ease-standard) motion-reduce:transition-none'

/**
 * The desk with its rail, and the sheet that the work lies on. Its columns glide only while the author hides the sidebar or
 * brings it back: a page that has it otherwise than the last one stands there as it is.
 */
export function SidebarLayout({
  collapsed,
  isPageAlone = false,
  onCollapsedChange,
  expandedWidth,
  toolbar,
  notifications,
  banners,
  sidebar,
  resizeHandle,
  assistant,
  assistantWidth,
  children,
  ref,
}: SidebarLayoutProps) {
  const { t } = useTranslation()
  const [isFolding, setFolding] = useState(false)
  const main = useRef<HTMLElement>(null)
  useLayoutEffect(() => {
    const element = main.current
    return element
      ? observeResize(element, () => mainContentWidthStore.setWidth(element.clientWidth))
      : undefined
  }, [])
  const navigation = useRef<HTMLElement>(null)
  useLayoutEffect(() => {
    if (collapsed && navigation.current?.contains(document.activeElement)) main.current?.focus()
  }, [collapsed])
  return (
    <div
      ref={ref}
      onTransitionEnd={({ target, currentTarget }) => target === currentTarget && setFolding(false)}
      style={
        {
          '--navigation-width': `var(--sidebar-preview-width, ${expandedWidth}px)`,
          '--assistant-column':
            assistant && !isPageAlone
              ? `var(--assistant-rail-width, var(--sidebar-preview-rail-width, ${assistantWidth}px))`
              : '0px',
        } as CSSProperties
      }
      className={cn(
        'grid h-dvh grid-rows-[var(--navigation-header-height)_minmax(0,1fr)] overflow-hidden',
        isFolding && ['transition-[grid-template-columns]', MOTION],
        collapsed
          ? 'grid-cols-[0px_minmax(0,1fr)_var(--assistant-column)]'
          : 'grid-cols-[var(--navigation-width)_minmax(0,1fr)_var(--assistant-column)]',
      )}
    >
      <header
        className={cn(
          'z-10 col-span-2 col-start-1 row-start-1 flex items-center gap-0.5 justify-self-start px-2',
          !collapsed && 'w-(--navigation-width) border-e border-(--color-border)',
          isPageAlone && 'hidden',
        )}
      >
        {toolbar}
        {notifications}
        <Button
          variant="ghost"
          size="sm"
          isIconOnly
          icon={PanelLeft}
          label={t(collapsed ? 'nav.expandSidebar' : 'nav.collapseSidebar')}
          aria-expanded={!collapsed}
          aria-controls={SIDEBAR_ID}
          onClick={() => {
            setFolding(true)
            onCollapsedChange(!collapsed)
          }}
          className={cn('bg-transparent text-(--color-icon-secondary)', !collapsed && 'ms-auto')}
        />
      </header>
      <nav
        ref={navigation}
        id={SIDEBAR_ID}
        aria-label={t('nav.sidebar')}
        inert={collapsed}
        aria-hidden={collapsed || undefined}
        className={cn(
          'relative col-start-1 row-start-2 w-(--navigation-width) shadow-[inset_-1px_0_var(--color-border)]',
          isFolding && ['transition-[opacity,translate,visibility]', MOTION],
          collapsed && 'invisible -translate-x-3 opacity-0',
        )}
      >
        {sidebar}
        {!collapsed && resizeHandle}
      </nav>
      <div
        className={cn(
          'peer pointer-events-none z-80 col-start-2 row-start-1 flex min-w-0 items-start justify-center pt-0.5',
          // The toolbar lies there as well.
          collapsed && !isPageAlone ? 'px-36' : 'px-2',
        )}
      >
        {banners}
      </div>
      <main
        ref={main}
        tabIndex={-1}
        data-app-main-scroll-container="true"
        className={cn(
          'relative col-start-2 row-span-2 row-start-1 min-w-0 overflow-y-auto bg-(--color-background-surface) outline-none',
          // Its tabs are of different lengths, and what they have in common stays where it is.
          'has-data-page-frame:[scrollbar-gutter:stable]',
          isFolding && ['transition-[margin]', MOTION],
          // A novel leaves this row free in any case: no line of its prose moves when a banner comes.
          !isPageAlone && [
            'peer-[:not(:empty)]:mt-(--navigation-header-height)',
            collapsed && 'mt-(--navigation-header-height)',
          ],
        )}
      >
        {children}
      </main>
      {assistant && (
        <div
          className={cn(
            'relative col-start-3 row-span-2 row-start-1 w-(--assistant-column) border-s border-(--color-border)',
            isPageAlone && 'hidden',
          )}
        >
          {assistant}
        </div>
      )}
    </div>
  )
}
