import * as stylex from '@stylexjs/stylex'
import {
  useCallback,
  useId,
  useLayoutEffect,
  useMemo,
  useRef,
  useState,
  type CSSProperties,
  type ElementType,
  type MouseEventHandler,
  type ReactNode,
} from 'react'
import { createPortal } from 'react-dom'
import { keepCaret } from '../focus/caret.ts'
import { useLatest } from '../hooks/latest.ts'
import type { StyledProps } from '../hooks/merge-props.ts'
import { trackPresses, waitForRelease } from '../interaction/press.ts'
import { toCssLength, type Length } from '../layout/spacing.ts'
import { spacing } from '../tokens.stylex.ts'
import { linkAnchor } from './anchor.ts'
import { overlayReset } from './overlay-reset.ts'
import { readPortalWritingContext, resolveLayerPortalTarget } from './portal.ts'
import {
  getPositionArea,
  getPositionTryFallbacks,
  type LayerAlignment,
  type LayerPlacement,
} from './position.ts'

export interface LayerOptions {
  /** Whether the browser closes the layer on a press outside it, and when another such layer opens. */
  lightDismiss?: boolean
  /** Called while the layer opens and closes, whatever the cause. */
  onShow?: () => void
  onHide?: () => void
}

interface LayerElementProps extends StyledProps {
  role?: string
  'aria-label'?: string
  'data-testid'?: string
  as?: ElementType
  onMouseEnter?: MouseEventHandler<HTMLElement>
  onMouseLeave?: MouseEventHandler<HTMLElement>
}

export interface AnchoredLayerProps extends LayerElementProps {
  placement?: LayerPlacement
  alignment?: LayerAlignment
  /** "custom" gives the anchor link alone; the caller positions the layer by `style`. */
  positioning?: 'anchor' | 'custom'
  /** The gap to the anchor. */
  offset?: Length
}

interface FixedLayerProps extends LayerElementProps {
  x: Length
  y: Length
}

export interface Layer<Props> {
  isOpen: boolean
  show: () => void
  hide: () => void
  /** Sets the anchor element, or clears it. */
  ref: (anchor: Element | null) => void
  id: string
  /** The anchor's name in CSS. */
  anchorId: string
  render: (children: ReactNode, props?: Props) => ReactNode
}

const styles = stylex.create({
  // The browser gives a popover a frame, a colour and a place in the middle of the window.
  base: {
    backgroundColor: 'transparent',
    borderStyle: 'none',
    borderWidth: spacing[0],
    height: 'fit-content',
    inset: 'auto',
    margin: spacing[0],
    overflow: 'visible',
    padding: spacing[0],
    position: 'fixed',
    width: 'max-content',
  },
  // Content that bleeds to the edge of its container must not reckon with the container behind the layer.
  paddingReset: {
    '--container-max-height': 'initial',
    '--container-padding-block-end': spacing[0],
    '--container-padding-block-start': spacing[0],
    '--container-padding-inline-end': spacing[0],
    '--container-padding-inline-start': spacing[0],
    '--layout-padding-inner-x': 'initial',
    '--layout-padding-inner-y': 'initial',
    '--layout-padding-outer-x': 'initial',
    '--layout-padding-outer-y': 'initial',
  },
  // On both sides: the gap must hold wherever the browser puts the layer in the end.
  blockOffset: (offset: string) => ({ marginBlock: offset }),
  inlineOffset: (offset: string) => ({ marginInline: offset }),
})

interface Mount {
  target?: Element
  style?: CSSProperties
}

export function useLayer(options?: LayerOptions & { mode?: 'context' }): Layer<AnchoredLayerProps>
export function useLayer(options: LayerOptions & { mode: 'fixed' }): Layer<FixedLayerProps>
/**
 * An element on the browser's top layer: beside an anchor ("context"), or at a place of the window ("fixed").
 * `render` belongs where the layer would stand in the page; the rest follows from there.
 */
export function useLayer({
  mode = 'context',
  lightDismiss = false,
  onShow,
  onHide,
}: LayerOptions & { mode?: 'context' | 'fixed' } = {}): Layer<AnchoredLayerProps & FixedLayerProps> {
  const id = useId()
  const anchorId = `--velmor-anchor-${id.replaceAll(/[^\w-]/g, '')}`
  const [mount, setMount] = useState<Mount>()
  const { isOpen, show, hide, anchorRef, layerRef } = useNativePopover(anchorId, lightDismiss, {
    onShow,
    onHide,
  })

  const sentinelRef = useCallback((sentinel: Element | null) => {
    if (!sentinel) return
    const target = resolveLayerPortalTarget(sentinel.parentElement)
    setMount(target ? { target, style: readPortalWritingContext(sentinel, target) } : {})
  }, [])

  const render = (children: ReactNode, props: Partial<AnchoredLayerProps & FixedLayerProps> = {}) => {
    const sentinel = <template ref={sentinelRef} />
    if (!mount) return sentinel
    const {
      as: LayerElement = 'div',
      xstyle,
      className,
      style,
      placement,
      alignment,
      positioning,
      offset,
    } = props
    const { x, y, ...attributes } = omitPositioning(props)
    const place =
      mode === 'fixed' ? placeAt(x, y) : placeBeside(anchorId, { placement, alignment, positioning })
    const compiled = stylex.props(
      overlayReset.base,
      styles.base,
      styles.paddingReset,
      mode === 'context' && offsetStyle({ placement, positioning, offset }),
      xstyle,
    )
    const layer = (
      <LayerElement
        {...attributes}
        ref={layerRef}
        id={id}
        popover={lightDismiss ? 'auto' : 'manual'}
        className={[className, compiled.className].filter(Boolean).join(' ')}
        style={{ ...compiled.style, ...place, ...mount.style, ...style }}
      >
        {children}
      </LayerElement>
    )
    return (
      <>
        {sentinel}
        {mount.target ? createPortal(layer, mount.target) : layer}
      </>
    )
  }

  return { isOpen, show, hide, ref: anchorRef, id, anchorId, render }
}

function omitPositioning({
  as: _as,
  xstyle: _xstyle,
  className: _className,
  style: _style,
  placement: _placement,
  alignment: _alignment,
  positioning: _positioning,
  offset: _offset,
  ...rest
}: Partial<AnchoredLayerProps & FixedLayerProps>) {
  return rest
}

type Positioning = Pick<AnchoredLayerProps, 'placement' | 'alignment' | 'positioning' | 'offset'>

function placeBeside(
  anchorId: string,
  { placement = 'above', alignment = 'center', positioning = 'anchor' }: Positioning,
): CSSProperties {
  if (positioning === 'custom') return { positionAnchor: anchorId }
  return {
    positionAnchor: anchorId,
    positionArea: getPositionArea(placement, alignment),
    positionTryFallbacks: getPositionTryFallbacks(placement, alignment),
  }
}

function placeAt(x: Length = 0, y: Length = 0): CSSProperties {
  return { left: toCssLength(x), top: toCssLength(y) }
}

function offsetStyle({ placement = 'above', positioning = 'anchor', offset }: Positioning) {
  if (positioning === 'custom' || !offset) return undefined
  const length = toCssLength(offset)
  return placement === 'above' || placement === 'below'
    ? styles.blockOffset(length)
    : styles.inlineOffset(length)
}

/**
 * Drives the native popover and follows it: the browser closes a light-dismissing layer by itself, and says
 * so before it happens. A `show` that comes before the element exists is done when it does.
 */
function useNativePopover(
  anchorId: string,
  lightDismiss: boolean,
  callbacks: Pick<LayerOptions, 'onShow' | 'onHide'>,
) {
  const [isOpen, setIsOpen] = useState(false)
  const latest = useLatest(callbacks)
  const state = useRef({
    isOpen: false,
    isAwaited: false,
    isMounted: true,
    anchor: null as Element | null,
    layer: null as HTMLElement | null,
  })

  const controls = useMemo(() => {
    const current = state.current
    let unlinkAnchor: (() => void) | undefined
    let withCaret = (refocus: () => void) => refocus()

    const follow = (isNowOpen: boolean) => {
      if (current.isOpen === isNowOpen) return
      current.isOpen = isNowOpen
      setIsOpen(isNowOpen)
      if (isNowOpen) latest.current.onShow?.()
      else latest.current.onHide?.()
    }
    const showAwaited = () => {
      if (current.isAwaited) show()
    }
    const show = () => {
      if (current.isOpen) return
      // A press that opens the layer, such as one that focuses its field, would close it at its release.
      current.isAwaited = !current.layer || (lightDismiss && waitForRelease(showAwaited))
      if (!current.layer || current.isAwaited) return
      withCaret = keepCaret()
      // The source makes a layer that opens from inside another its child, wherever it stands in the page.
      current.layer.showPopover?.({
        source: current.anchor instanceof HTMLElement ? current.anchor : undefined,
      })
      follow(true)
    }
    const hide = () => {
      current.isAwaited = false
      if (!current.isOpen) return
      // The browser gives the focus back that the layer has now.
      withCaret(() => current.layer?.hidePopover?.())
      follow(false)
    }
    return {
      show,
      hide,
      anchorRef: (anchor: Element | null) => {
        if (anchor === current.anchor) return
        unlinkAnchor?.()
        unlinkAnchor = anchor ? linkAnchor(anchor, anchorId) : undefined
        current.anchor = anchor
      },
      layerRef: (layer: HTMLElement) => {
        const followToggle = (event: Event) => follow((event as ToggleEvent).newState === 'open')
        layer.addEventListener('beforetoggle', followToggle)
        current.layer = layer
        showAwaited()
        return () => {
          layer.removeEventListener('beforetoggle', followToggle)
          current.layer = null
          // The element went while its owner stays, and the browser does not report that.
          if (current.isMounted) follow(false)
        }
      },
    }
  }, [anchorId, lightDismiss, latest])

  useLayoutEffect(() => {
    const current = state.current
    current.isMounted = true
    trackPresses()
    return () => {
      current.isMounted = false
    }
  }, [])

  return { isOpen, ...controls }
}
