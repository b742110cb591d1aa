import { useCallback, useRef } from 'react'
import { resolveColumnWidths } from '../panes/column-widths.ts'

interface SidebarWidthPreviewOptions {
  assistantWidth: number
  railDocked: boolean
}

/** Shows another sidebar width through custom properties on the frame, without drawing the page anew. */
export function useSidebarWidthPreview({ assistantWidth, railDocked }: SidebarWidthPreviewOptions) {
  const frameRef = useRef<HTMLDivElement>(null)
  const onWidthPreview = useCallback(
    (width: number) => {
      const columns = resolveColumnWidths(window.innerWidth, width, assistantWidth, railDocked)
      frameRef.current?.style.setProperty('--sidebar-preview-width', `${columns.sidebarWidth}px`)
      frameRef.current?.style.setProperty('--sidebar-preview-rail-width', `${columns.railWidth}px`)
    },
    [assistantWidth, railDocked],
  )
  const onPreviewEnd = useCallback(() => {
    frameRef.current?.style.removeProperty('--sidebar-preview-width')
    frameRef.current?.style.removeProperty('--sidebar-preview-rail-width')
  }, [])
  return { frameRef, onWidthPreview, onPreviewEnd }
}
