/*
 * Turns a sidebar width that is being tried out into the widths of the sidebar and the rail, and
 * writes both to the element that holds `frameRef`.
 */
import { useCallback, useRef } from 'react'
import { resolveColumnWidths } from '../panes/column-widths.ts'
import { previewWidth } from '../panes/pane-resize-handle.tsx'

interface SidebarWidthPreviewOptions {
  assistantWidth: number
  railDocked: boolean
}

/** Shows another sidebar width through custom properties on the frame, without drawing the page anew. */
export function useSidebarWidthPreview({ assistantWidth, railDocked }: SidebarWidthPreviewOptions) {
  const frameRef = useRef<HTMLDivElement>(null)
  const onPreview = useCallback(
    (width: number | null) => {
      // Null means that the preview is over: nothing is resolved, and null goes on to both
      // properties, so they are always given up together.
      const columns =
        width === null ? null : resolveColumnWidths(window.innerWidth, width, assistantWidth, railDocked)
      previewWidth(frameRef.current, '--sidebar-preview-width', columns && columns.sidebarWidth)
      previewWidth(frameRef.current, '--sidebar-preview-rail-width', columns && columns.railWidth)
    },
    [assistantWidth, railDocked],
  )
  return { frameRef, onPreview }
}
