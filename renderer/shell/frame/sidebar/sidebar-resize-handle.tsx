/*
 * Binds the general pane handle to the stored sidebar width: passing widths go to `onPreview` and
 * stay out of the store, while the resulting one is written with `setSidebarWidth`. The limits
 * come from `SIDEBAR`.
 */
import { useTranslation } from '../../i18n/use-translation.ts'
import { PaneResizeHandle } from '../panes/pane-resize-handle.tsx'
import { SIDEBAR, usePaneWidthsStore } from '../panes/pane-widths.ts'

/** The preview must not draw the page anew. */
export function SidebarResizeHandle({ onPreview }: { onPreview: (width: number | null) => void }) {
  const { t } = useTranslation()
  const { sidebarWidth, setSidebarWidth } = usePaneWidthsStore()
  return (
    <PaneResizeHandle
      label={t('nav.resizeSidebar')}
      edge="end"
      width={sidebarWidth}
      limits={SIDEBAR}
      keyboardStep={16}
      onPreview={onPreview}
      onResize={setSidebarWidth}
    />
  )
}
