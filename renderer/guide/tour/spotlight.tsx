import { type ReactNode, useLayoutEffect, useRef } from 'react'
import { useLayer, useLayerDismissal } from '../../kit/index.ts'

/** Lies over the whole window and lets every press through, except to what it shows. */
export function SpotlightContent({ children, onDismiss }: { children: ReactNode; onDismiss: () => void }) {
  const { show, render } = useLayer({ mode: 'fixed' })
  const content = useRef<HTMLDivElement>(null)
  useLayoutEffect(show, [show])
  useLayerDismissal({ isActive: true, onDismiss, getContainer: () => content.current })
  return render(<div ref={content}>{children}</div>, {
    x: 0,
    y: 0,
    style: { width: '100dvw', height: '100dvh', pointerEvents: 'none' },
  })
}
