import { type ReactNode, useLayoutEffect } from 'react'
import { useLayer, useLayerDismissal } from '../../../kit/index.ts'

interface AnchoredTooltipProps {
  /** What it tells about. */
  target: HTMLElement
  children: ReactNode
  onClose: () => void
  /** The pointer is on the tooltip itself, or has left it. */
  onHoverChange: (isHovered: boolean) => void
}

/** Says more about a place in a text, while it is there: whoever owns the text knows where pointer and focus are. */
export function AnchoredTooltip({ target, children, onClose, onHoverChange }: AnchoredTooltipProps) {
  const { id, ref, show, hide, render } = useLayer()
  useLayoutEffect(() => {
    const described = target.getAttribute('aria-describedby')
    target.setAttribute('aria-describedby', [described, id].filter(Boolean).join(' '))
    ref(target)
    show()
    return () => {
      hide()
      ref(null)
      if (described === null) target.removeAttribute('aria-describedby')
      else target.setAttribute('aria-describedby', described)
    }
  }, [target, id, ref, show, hide])
  useLayerDismissal({ isActive: true, onDismiss: onClose, getContainer: () => target })
  return render(
    <div className="w-72 rounded-(--radius-container) bg-(--color-background-popover) p-3 shadow-(--shadow-med)">
      {children}
    </div>,
    {
      placement: 'above',
      alignment: 'start',
      // Part of the layer, so that the pointer can cross the gap.
      className: 'py-1.5',
      role: 'tooltip',
      onMouseEnter: () => onHoverChange(true),
      onMouseLeave: () => onHoverChange(false),
    },
  )
}
