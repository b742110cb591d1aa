import { useRef } from 'react'
import { useTranslation } from '../../i18n/use-translation.ts'
import { PaneResizeHandle } from '../panes/pane-resize-handle.tsx'
import { SIDEBAR, usePaneWidthsStore } from '../panes/pane-widths.ts'
import { usePanelResize } from '../panes/use-panel-resize.ts'

interface SidebarResizeHandleProps {
  /** Must not draw the page anew. */
  onWidthPreview: (width: number) => void
  onPreviewEnd: () => void
}

export function SidebarResizeHandle({ onWidthPreview, onPreviewEnd }: SidebarResizeHandleProps) {
  const { t } = useTranslation()
  const { sidebarWidth, setSidebarWidth } = usePaneWidthsStore()
  const place = useRef<HTMLDivElement>(null)
  const resize = usePanelResize({
    // What is on screen, which a narrow window has perhaps made narrower than what the author chose.
    getWidth: () => place.current?.parentElement?.getBoundingClientRect().width || sidebarWidth,
    getBounds: () => SIDEBAR,
    keyboardStep: 16,
    onPreview: onWidthPreview,
    onCommit: setSidebarWidth,
    onPreviewEnd,
  })
  return (
    <div ref={place} className="absolute inset-y-0 end-0 w-0">
      <PaneResizeHandle
        label={t('nav.resizeSidebar')}
        edge="end"
        width={sidebarWidth}
        limits={SIDEBAR}
        resize={resize}
      />
    </div>
  )
}
