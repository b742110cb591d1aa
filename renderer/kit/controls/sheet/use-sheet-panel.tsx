/*
 * Gives a bottom sheet its elements, styles and movement, while the caller draws the outer element
 * with `getPanelProps` and puts the result of `render` inside. One layout effect builds the motion
 * object from the four mounted elements and keeps it in `motionRef`; later effects tell it to
 * enter, leave or measure, and the keyboard hook asks it whether the sheet stands. The styles read
 * custom properties for offset, height and insets, so movement passes through CSS and not through
 * React state.
 */
import * as stylex from '@stylexjs/stylex'
import { useLayoutEffect, useRef, type ReactNode } from 'react'
import { useLatest } from '../../hooks/latest.ts'
import { mergeProps, type KitStyles } from '../../hooks/merge-props.ts'
import { useMergedRefs } from '../../hooks/merge-refs.ts'
import { overlayReset } from '../../layers/overlay-reset.ts'
import { useMediaQuery } from '../../theme/root/media-query.ts'
import { themeProps } from '../../theme/theme-props.ts'
import { color, duration, layout, radius, shadow, spacing } from '../../tokens.stylex.ts'
import type { BottomSheetProps } from './bottom-sheet-props.ts'
import { dragByContent } from './content-drag.ts'
import { dragByPointer } from './pointer-drag.ts'
import { createSheetMotion, type SheetMotion, type SheetRules } from './sheet-motion.ts'
import { leaveTextEntry } from './text-entry.ts'
import { useMobileKeyboard } from './use-mobile-keyboard.ts'

/**
 * `onDeparture` is left out because the hook supplies it itself, to put the keyboard away.
 */
interface SheetPanelOptions
  extends
    Pick<BottomSheetProps, 'height' | 'snapPoints' | 'onSnap' | 'xstyle' | 'className' | 'style' | 'ref'>,
    Omit<SheetRules, 'onDeparture'> {
  /** Whether the sheet is to be in the window, or below it. */
  isIn: boolean
  /** Whether anything of it can be seen, on its way out too. */
  isPresented: boolean
  /**
   * While this holds, the keyboard hook puts back a page that the browser scrolled to reach a
   * field.
   */
  isPageHeld: boolean
}

const STILL = '@media (prefers-reduced-motion: reduce)'
/** Where fingers type, a keyboard may lie over the window. */
const TOUCH = '(any-pointer: coarse)'
/**
 * Shared by the panel and the space at the end of the body, so that both take equally long.
 */
const MOVEMENT = `var(--_sheet-duration, ${duration.medium})`

/**
 * `initial` leaves a custom property without a value, so each `var()` takes its fallback. Until an
 * offset is set the panel is moved down by 100% of its own height: one of 600px stands 600px
 * lower. `minHeight: 0` lets the body become smaller than its content and scroll, `flow-root`
 * keeps the margins of children within the measured content, and `touchAction: 'none'` keeps the
 * browser from taking a drag on the handle for scrolling.
 */
const styles = stylex.create({
  // A sheet that stands in another must not move with it.
  own: {
    '--_sheet-alignment': 'initial',
    '--_sheet-duration': 'initial',
    '--_sheet-height': 'initial',
    '--_sheet-keyboard-inset': 'initial',
    '--_sheet-layout-offset': 'initial',
    '--_sheet-offset': 'initial',
    '--_sheet-scroll-inset': 'initial',
  },
  panel: {
    display: 'flex',
    flexDirection: 'column',
    boxSizing: 'border-box',
    width: '100%',
    maxWidth: '100%',
    maxHeight: `calc(100dvh - ${spacing[12]})`,
    margin: spacing[0],
    padding: spacing[0],
    overflow: 'hidden',
    borderStyle: 'none',
    borderStartStartRadius: radius.page,
    borderStartEndRadius: radius.page,
    outlineStyle: 'none',
    backgroundColor: color.backgroundPopover,
    boxShadow: shadow.high,
    transform: 'translateY(calc(var(--_sheet-offset, 100%) + var(--_sheet-alignment, 0px)))',
    transitionProperty: 'transform, opacity',
    transitionDuration: { default: MOVEMENT, [STILL]: '0s' },
    transitionTimingFunction: layout.easeStandard,
  },
  capped: { height: '100dvh' },
  hug: { height: 'var(--_sheet-height, auto)' },
  handle: {
    display: 'flex',
    justifyContent: 'center',
    flexShrink: 0,
    paddingBlock: spacing[2],
    touchAction: 'none',
  },
  grip: {
    width: spacing[8],
    height: spacing[1],
    borderRadius: radius.full,
    backgroundColor: color.borderEmphasized,
  },
  body: {
    flexGrow: 1,
    minHeight: 0,
    marginBlockEnd: 'var(--_sheet-layout-offset, 0px)',
    overflowY: 'auto',
    overscrollBehavior: 'contain',
    '::after': {
      content: '""',
      display: 'block',
      height: 'var(--_sheet-scroll-inset, 0px)',
      transitionProperty: 'height',
      transitionDuration: { default: MOVEMENT, [STILL]: '0s' },
      transitionTimingFunction: layout.easeStandard,
    },
  },
  content: {
    display: 'flow-root',
    '::after': { content: '""', display: 'block', height: 'var(--_sheet-keyboard-inset, 0px)' },
  },
})

/** What every sheet is: a panel that follows the hand, with a handle above what scrolls. The caller draws the
 * element itself, which is a dialog of its own or stands in one. */
export function useSheetPanel({
  isIn,
  isPresented,
  isPageHeld,
  height = 'capped',
  snapPoints,
  xstyle,
  className,
  style,
  ref,
  ...rules
}: SheetPanelOptions) {
  const panelRef = useRef<HTMLElement>(null)
  const handleRef = useRef<HTMLDivElement>(null)
  const bodyRef = useRef<HTMLDivElement>(null)
  const contentRef = useRef<HTMLDivElement>(null)
  const motionRef = useRef<SheetMotion>(undefined)
  const hasTouch = useMediaQuery(TOUCH)
  // Read at the moment the motion asks for its rules, so new callbacks or snap points do not call
  // for a new motion object.
  const latest = useLatest({ ...rules, snapPoints, hasTouch })

  // Has to stay above the effects that use `motionRef`, as React runs them in the order they are
  // written. The elements are no dependencies, so all four must be mounted together with the hook;
  // if one is absent, no motion is made.
  useLayoutEffect(() => {
    const [panel, handle, body, content] = [panelRef, handleRef, bodyRef, contentRef].map(
      ({ current }) => current,
    )
    if (!panel || !handle || !body || !content) return undefined
    const motion = createSheetMotion({ panel, handle, body, content }, () => ({
      ...latest.current,
      // Focus is taken from a field only where a touch keyboard may be up; elsewhere it stays
      // where it is.
      onDeparture: () => {
        if (latest.current.hasTouch) leaveTextEntry(panel, body)
      },
    }))
    motionRef.current = motion
    const stop = new AbortController()
    dragByPointer(handle, motion, stop.signal)
    dragByContent(body, motion, stop.signal)
    window.addEventListener('resize', motion.measure, { signal: stop.signal })
    const observer = new ResizeObserver(motion.measure)
    observer.observe(panel)
    // The content is observed too, since the box of a scrolling body can keep its size while the
    // content grows.
    observer.observe(content)
    return () => {
      stop.abort()
      observer.disconnect()
      motion.stop()
    }
  }, [latest])

  // Also runs on mount, so a panel that starts with `isIn` false is told to leave at once.
  useLayoutEffect(() => {
    if (isIn) motionRef.current?.enter()
    else motionRef.current?.leave()
  }, [isIn])

  // Callers write the list where they draw the sheet, so it is a new one each time.
  const detents = snapPoints?.join()
  // Equal lists join to the same string, so a new array with the same points measures nothing.
  useLayoutEffect(() => motionRef.current?.measure(), [detents])

  // Follows `isPresented` and not `isIn`, so the room for the keyboard is not taken away while the
  // sheet is still on its way out.
  useMobileKeyboard({ panelRef, bodyRef, motionRef, isEnabled: isPresented && hasTouch, isPageHeld })

  const mergedRef = useMergedRefs<HTMLElement>(panelRef, ref)
  return {
    panelRef,
    // The negative `tabIndex` lets the panel take focus by script, as `leaveTextEntry` needs,
    // without a stop for the Tab key. Later styles win: those of the drawing component override
    // the defaults, and `xstyle` overrides both.
    getPanelProps: (...own: KitStyles[]) => ({
      ref: mergedRef,
      tabIndex: -1,
      ...mergeProps(
        themeProps('bottom-sheet', { height }),
        stylex.props(overlayReset.base, styles.own, styles.panel, styles[height], own, xstyle),
        className,
        style,
      ),
    }),
    // The handle stands outside the body, so it stays in place while the content scrolls.
    render: (children: ReactNode) => (
      <>
        <div ref={handleRef} aria-hidden="true" {...stylex.props(styles.handle)}>
          <span {...stylex.props(styles.grip)} />
        </div>
        <div ref={bodyRef} {...stylex.props(styles.body)}>
          <div ref={contentRef} {...stylex.props(styles.content)}>
            {children}
          </div>
        </div>
      </>
    ),
  }
}
