import { type CSSProperties, type ReactNode, useLayoutEffect, useRef, useState } from 'react'
import { cn, PaneResizeHandle, previewWidth, useTranslation } from '../../shell/index.ts'

const RAIL_LIMITS = { min: 200, max: 360 }
const START_RAIL_PX = 260
/** The prose keeps this much wherever the frame is wide enough. */
const PROSE_PX = 560
const UNMEASURED_FRAME_PX = 820

interface WritingFrameProps {
  isSmallScreen: boolean
  isImmersive: boolean
  isCollapsed?: boolean
  /** The chapters. */
  navigator: ReactNode
  /** The column in which the author writes. */
  children: ReactNode
}

/** The rail of chapters beside the paper. Dragging its edge moves a variable and draws nothing anew. */
export function WritingFrame({
  isSmallScreen,
  isImmersive,
  isCollapsed = false,
  navigator,
  children,
}: WritingFrameProps) {
  const { t } = useTranslation()
  const frame = useRef<HTMLDivElement>(null)
  const rail = useRef<HTMLDivElement>(null)
  const [width, setWidth] = useState(START_RAIL_PX)
  const isHidden = isSmallScreen || isImmersive || isCollapsed
  const wasHidden = useRef(isHidden)
  useLayoutEffect(() => {
    if (isHidden === wasHidden.current) return
    wasHidden.current = isHidden
    // What had the keyboard went with the rail or the bar above it, or was the button that showed the rail.
    const { activeElement, body } = document
    if (activeElement === body || !activeElement?.checkVisibility({ visibilityProperty: true })) {
      frame.current?.querySelector<HTMLElement>('[data-chapter-prose]')?.focus()
    }
  }, [isHidden])

  return (
    <div
      ref={frame}
      style={
        {
          '--writing-rail': `min(var(--writing-rail-preview, ${width}px), max(${RAIL_LIMITS.min}px, 100cqw - ${PROSE_PX}px))`,
        } as CSSProperties
      }
      className={cn(
        '@container group/frame relative h-full min-h-0 w-full',
        isImmersive && 'mx-auto max-w-[1080px]',
      )}
    >
      <div
        className={cn(
          'grid h-full min-h-0 transition-[grid-template-columns] duration-(--duration-medium) ease-standard motion-reduce:transition-none',
          'group-has-data-resizing/frame:transition-none',
          isHidden ? 'grid-cols-[0_minmax(0,1fr)]' : 'grid-cols-[var(--writing-rail)_minmax(0,1fr)]',
        )}
      >
        <div
          inert={isHidden}
          aria-hidden={isHidden || undefined}
          className={cn('relative min-h-0 min-w-0 overflow-hidden', isHidden && 'invisible opacity-0')}
        >
          <div ref={rail} className="h-full w-(--writing-rail)">
            {navigator}
          </div>
        </div>
        {/* It cuts off what the rounded paper does not: with round corners that takes a second pass at each key. */}
        <div className="relative min-h-0 min-w-0 overflow-hidden">{children}</div>
      </div>
      {!isHidden && (
        <div className="absolute inset-y-0 start-(--writing-rail)">
          <PaneResizeHandle
            label={t('editor.tree.resizeSidebar')}
            edge="end"
            pane={rail}
            width={width}
            limits={RAIL_LIMITS}
            getRoom={() => maxRailWidth(frame.current?.clientWidth)}
            onPreview={(preview) => previewWidth(frame.current, '--writing-rail-preview', preview)}
            onResize={setWidth}
          />
        </div>
      )}
    </div>
  )
}

/** How far the rail may grow in a frame of that width. */
export function maxRailWidth(frameWidth: number | undefined): number {
  const room = (frameWidth || UNMEASURED_FRAME_PX) - PROSE_PX
  return Math.max(RAIL_LIMITS.min, Math.min(RAIL_LIMITS.max, room))
}
