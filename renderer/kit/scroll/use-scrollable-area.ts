/*
 * Turns a viewport and its content into a scroll area whose overflow styles, focusability and data
 * attributes follow from measurement. The refs handed out by the two prop getters put the elements
 * into state; once both are there, `useMeasurement` measures the viewport, publishes its axis
 * state in `scrollOwners` and measures again when the observer calls back. A result that differs
 * renders the hook again, and the getters turn it into props. Both getters must therefore be
 * spread on mounted elements, or the state stays inactive.
 */
import * as stylex from '@stylexjs/stylex'
import {
  useCallback,
  useEffect,
  useLayoutEffect,
  useRef,
  useState,
  type HTMLAttributes,
  type Ref,
  type RefCallback,
} from 'react'
import { mergeTwoProps, type StyledProps } from '../hooks/merge-props.ts'
import { mergeRefs } from '../hooks/merge-refs.ts'
import {
  getLogicalAxisMapping,
  INACTIVE_AXIS,
  measureAxis,
  measureOverflow,
  type AxisMapping,
  type AxisState,
  type LogicalAxis,
  type PhysicalAxis,
} from './axis.ts'
import { attachScrollKeyboardDelegation } from './keyboard-delegation.ts'
import { observeScrollArea } from './observe-scroll-area.ts'
import { scrollOwners } from './scroll-owners.ts'

type ScrollAxis = LogicalAxis | 'both'

interface ScrollableAreaOptions {
  axis: ScrollAxis
  keyboardAccess: {
    /** Who is reached by Tab: the content by its own means, the content's first control or else the viewport,
     * or the viewport alone. */
    owner: 'content' | 'contentOrViewport' | 'viewport'
    /**
     * Falls back to `group`; neither this nor the label is used while the owner is `content`.
     */
    role?: string
    label?: string
  }
  /** "contain" keeps scrolling from going on in the page. */
  overscroll?: 'allow' | 'contain'
  /** Whether the viewport holds sticky elements back only while it scrolls. */
  stickyContainment?: 'whenScrollable' | 'always'
}

type AreaProps = StyledProps &
  Omit<HTMLAttributes<HTMLElement>, 'className' | 'style'> & { ref?: Ref<HTMLElement> }

interface Measurement {
  mapping: AxisMapping
  /**
   * Picks the overflow styles under `whenScrollable`, whereas `state` below decides on focus,
   * overscroll and the data attributes.
   */
  overflow: Record<LogicalAxis, boolean>
  state: Record<LogicalAxis, AxisState>
}

/**
 * Holds until the first measurement succeeds: nothing overflows, so under `whenScrollable` the
 * viewport starts out clipped.
 */
const UNMEASURED: Measurement = {
  mapping: getLogicalAxisMapping('horizontal-tb', 'ltr'),
  overflow: { inline: false, block: false },
  state: { inline: INACTIVE_AXIS, block: INACTIVE_AXIS },
}

const LOGICAL_AXES = ['inline', 'block'] as const

export function axisIsRequested(axis: ScrollAxis, logicalAxis: LogicalAxis): boolean {
  return axis === 'both' || axis === logicalAxis
}

/** Makes a viewport scroll its content only when there is more of it than fits, and keeps it in reach of the
 * keyboard while it does. */
export function useScrollableArea({
  axis,
  keyboardAccess,
  overscroll = 'allow',
  stickyContainment = 'whenScrollable',
}: ScrollableAreaOptions) {
  // Both elements are state and not plain refs, so that their arrival renders again and runs the
  // effects that wait for them.
  const [viewport, setViewport] = useState<HTMLElement | null>(null)
  const [content, setContent] = useState<HTMLElement | null>(null)
  const composeViewportRef = useStableComposedRef<HTMLElement>(setViewport)
  const composeContentRef = useStableComposedRef<HTMLElement>(setContent)
  const { mapping, overflow, state } = useMeasurement(viewport, content, axis)

  const isRequested = (logicalAxis: LogicalAxis) => axisIsRequested(axis, logicalAxis)
  const hasEffectiveAxis = state.inline.isScrollable || state.block.isScrollable
  const delegates = keyboardAccess.owner === 'contentOrViewport' && hasEffectiveAxis
  // Delegation lasts only while an axis scrolls; what the attaching call returns serves as the
  // effect's cleanup.
  useEffect(
    () => (delegates && viewport && content ? attachScrollKeyboardDelegation(viewport, content) : undefined),
    [delegates, viewport, content],
  )

  // Carries a question about logical axes over to a physical one: where the mapping sends inline
  // to y, asking about y runs the test on inline.
  const isPhysical = (physicalAxis: PhysicalAxis, test: (logicalAxis: LogicalAxis) => boolean) =>
    LOGICAL_AXES.some((logicalAxis) => mapping[logicalAxis] === physicalAxis && test(logicalAxis))

  function getScrollStyles() {
    // With `always` the requested axes count as scrolling even when the content fits. For `axis`
    // inline mapped to x, that gives x `auto` and y `hidden` whatever the overflow.
    const isAlways = stickyContainment === 'always'
    const scrolls = {
      x: isPhysical('x', isAlways ? isRequested : (logicalAxis) => overflow[logicalAxis]),
      y: isPhysical('y', isAlways ? isRequested : (logicalAxis) => overflow[logicalAxis]),
    }
    // One scrolling direction is enough to make a container, and the other is then hidden: CSS
    // would compute `clip` beside `auto` to `hidden` anyway.
    const isContainer = isAlways || scrolls.x || scrolls.y
    const isContained = (logicalAxis: LogicalAxis) =>
      overscroll === 'contain' && isRequested(logicalAxis) && state[logicalAxis].isScrollable
    return [
      // Clipped in both directions it is no scroll container, and sticky elements hold on to an outer one.
      !isContainer && styles.clip,
      isContainer && (scrolls.x ? styles.scrollX : styles.hideX),
      isContainer && (scrolls.y ? styles.scrollY : styles.hideY),
      isPhysical('x', isContained) ? styles.containX : styles.chainX,
      isPhysical('y', isContained) ? styles.containY : styles.chainY,
    ]
  }

  function getKeyboardProps(): HTMLAttributes<HTMLElement> {
    // The hook adds nothing here, so a role, label or tab index passed by the caller stays as it
    // is.
    if (keyboardAccess.owner === 'content') return {}
    // Focus must not vanish because the content has become shorter.
    const hasFocus = viewport !== null && viewport.ownerDocument.activeElement === viewport
    // A viewport that scrolls is a Tab stop. When it stops scrolling while focused, -1 keeps it
    // focusable but out of the Tab order. Focus is read during rendering, so -1 stays until a
    // render that follows the loss of focus.
    return {
      role: keyboardAccess.role ?? 'group',
      'aria-label': keyboardAccess.label,
      tabIndex: hasEffectiveAxis ? 0 : hasFocus ? -1 : undefined,
    }
  }

  // What is spread later wins: the keyboard props and data attributes replace the caller's of the
  // same name. The caller's `ref` is taken out and merged, so both sides receive the element.
  function getViewportProps({ xstyle, className, style, ref, ...props }: AreaProps = {}) {
    return {
      ...props,
      ...getKeyboardProps(),
      ...mergeTwoProps(
        { className, style: omitScrolling(style) },
        // The hook's styles come last: the caller cannot switch off what the measurement relies on.
        stylex.props(xstyle, getScrollStyles()),
      ),
      'data-scrollable-inline': flag(state.inline.isScrollable),
      'data-scrollable-block': flag(state.block.isScrollable),
      'data-scroll-inline-start': flag(state.inline.atStart),
      'data-scroll-inline-end': flag(state.inline.atEnd),
      'data-scroll-block-start': flag(state.block.atStart),
      'data-scroll-block-end': flag(state.block.atEnd),
      'data-scroll-axis': axis,
      ref: composeViewportRef(ref),
    }
  }

  // Content that is rendered without these props never reaches the state, and the area is then not
  // measured at all.
  function getContentProps<Props extends { ref?: Ref<HTMLElement> }>(props?: Props) {
    return { ...props, 'data-scroll-content': '', ref: composeContentRef(props?.ref) }
  }

  return { getViewportProps, getContentProps, state }
}

/**
 * React leaves out an attribute whose value is undefined, so an unset flag is absent and does not
 * read `false`.
 */
const flag = (isSet: boolean) => (isSet ? 'true' : undefined)

const styles = stylex.create({
  clip: { overflowX: 'clip', overflowY: 'clip' },
  scrollX: { overflowX: 'auto' },
  scrollY: { overflowY: 'auto' },
  hideX: { overflowX: 'hidden' },
  hideY: { overflowY: 'hidden' },
  containX: { overscrollBehaviorX: 'contain' },
  containY: { overscrollBehaviorY: 'contain' },
  chainX: { overscrollBehaviorX: 'auto' },
  chainY: { overscrollBehaviorY: 'auto' },
})

/**
 * Inline styles beat classes, so an `overflow` in the caller's `style` would win over the measured
 * one. The properties named here are dropped and the rest pass through.
 */
function omitScrolling({
  overflow: _overflow,
  overflowX: _overflowX,
  overflowY: _overflowY,
  overflowInline: _overflowInline,
  overflowBlock: _overflowBlock,
  overscrollBehavior: _overscrollBehavior,
  overscrollBehaviorX: _overscrollBehaviorX,
  overscrollBehaviorY: _overscrollBehaviorY,
  overscrollBehaviorInline: _overscrollBehaviorInline,
  overscrollBehaviorBlock: _overscrollBehaviorBlock,
  ...style
}: NonNullable<StyledProps['style']> = {}) {
  return style
}

function useMeasurement(viewport: HTMLElement | null, content: HTMLElement | null, axis: ScrollAxis) {
  const [measurement, setMeasurement] = useState(UNMEASURED)
  // Mirrors the state for `measure`, which would otherwise compare with the value from the render
  // that created it. It also outlives a new run of the effect, such as after a change of `axis`.
  const latest = useRef(UNMEASURED)

  // As a layout effect it runs before the browser paints, and what the first `measure` sets is
  // rendered before that paint too.
  useLayoutEffect(() => {
    if (!viewport || !content) return undefined
    const measure = () => {
      const next = measureArea(viewport, axis)
      if (!next) return
      scrollOwners.set(viewport, next.state)
      // The parts are plain records, so their text tells whether anything changed.
      if (JSON.stringify(next) === JSON.stringify(latest.current)) return
      // Written at once, because `measure` may be called again before React has rendered the new
      // state.
      latest.current = next
      setMeasurement(next)
    }
    // Registers the viewport even if the first measurement yields nothing; a successful `measure`
    // then replaces the entry.
    scrollOwners.set(viewport, latest.current.state)
    measure()
    const end = observeScrollArea(viewport, content, measure)
    // Observation ends before the entry goes, since a later `measure` would put it back for a
    // viewport that is no longer in use.
    return () => {
      end()
      scrollOwners.delete(viewport)
    }
  }, [viewport, content, axis])

  return measurement
}

/**
 * Reads the writing mode and direction anew each time, so a change of either is taken up by the
 * next measurement. An axis that was not requested is reported as inactive without being measured.
 */
function measureArea(viewport: HTMLElement, axis: ScrollAxis): Measurement | undefined {
  const { writingMode, direction } = getComputedStyle(viewport)
  const mapping = getLogicalAxisMapping(writingMode, direction)
  const read = (logicalAxis: LogicalAxis) =>
    axisIsRequested(axis, logicalAxis)
      ? {
          overflow: measureOverflow(viewport, logicalAxis, mapping),
          state: measureAxis(viewport, logicalAxis, mapping),
        }
      : { overflow: false, state: INACTIVE_AXIS }
  const inline = read('inline')
  const block = read('block')
  // One requested axis without an answer voids both, and the caller keeps its last measurement.
  // Overflow is compared with undefined because false is a valid answer.
  if (inline.overflow === undefined || block.overflow === undefined || !inline.state || !block.state) {
    return undefined
  }
  return {
    mapping,
    overflow: { inline: inline.overflow, block: block.overflow },
    state: { inline: inline.state, block: block.state },
  }
}

/** Merges the hook's reference with the caller's, and answers the same function while that is the same. */
export function useStableComposedRef<Element>(internalRef: Ref<Element>) {
  const last = useRef<{ external: Ref<Element> | undefined; merged: RefCallback<Element> }>(undefined)
  return useCallback(
    (external: Ref<Element> | undefined) => {
      // React detaches and attaches again whenever the ref function changes. A new function on
      // every render would send the element state through null each time, so one is built only
      // when the caller's ref differs from the last. A caller that passes a new inline function
      // each time still gets a new one.
      if (!last.current || last.current.external !== external) {
        last.current = { external, merged: mergeRefs(internalRef, external) }
      }
      return last.current.merged
    },
    [internalRef],
  )
}
