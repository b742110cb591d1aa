import { cn } from '../../cn.ts'
import type { usePanelResize } from './use-panel-resize.ts'

interface PaneResizeHandleProps {
  label: string
  /** The edge of the pane on which the handle stands. */
  edge: 'start' | 'end'
  width: number
  limits: { min: number; max: number }
  resize: ReturnType<typeof usePanelResize>
}

/** A line between two panes: seven pixels to catch, two to see. */
export function PaneResizeHandle({ label, edge, width, limits, resize }: PaneResizeHandleProps) {
  const { dragging, ...handlers } = resize
  return (
    <div
      role="separator"
      aria-label={label}
      aria-orientation="vertical"
      aria-valuenow={Math.round(width)}
      aria-valuemin={limits.min}
      aria-valuemax={limits.max}
      // Arrow keys move it.
      tabIndex={0}
      data-resizing={dragging || undefined}
      {...handlers}
      className={cn(
        'group absolute inset-y-0 z-10 flex w-[7px] cursor-col-resize touch-none justify-center -outline-offset-2 select-none',
        edge === 'end' ? '-end-[3.5px]' : '-start-[3.5px]',
      )}
    >
      <span
        className={cn(
          'h-full w-0.5 transition-colors duration-(--duration-fast) group-hover:bg-(--color-accent)',
          dragging && 'bg-(--color-accent)',
        )}
      />
    </div>
  )
}
