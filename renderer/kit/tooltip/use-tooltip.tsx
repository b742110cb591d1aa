import * as stylex from '@stylexjs/stylex'
import { useCallback, useEffect, useLayoutEffect, useMemo, useRef, type ReactNode } from 'react'
import { isFocusable } from '../focus/focusable.ts'
import { useLatest } from '../hooks/latest.ts'
import { mergeProps } from '../hooks/merge-props.ts'
import { getInteractionModality, useInteractionModalityTracking } from '../interaction/modality.ts'
import { isActionTrigger, useTouchTrigger, type TouchTriggerMode } from '../interaction/touch-trigger.ts'
import { useLayerDismissal } from '../layers/dismissal.ts'
import { useLayer } from '../layers/layer.tsx'
import type { LayerAlignment, LayerPlacement } from '../layers/position.ts'
import { themeProps } from '../theme/theme-props.ts'
import { color, font, radius, spacing, text } from '../tokens.stylex.ts'

export interface TooltipOptions {
  placement?: LayerPlacement
  alignment?: LayerAlignment
  /** Milliseconds before it shows, and before it hides. */
  delay?: number
  hideDelay?: number
  /** Keyboard focus shows the tooltip of a trigger that takes focus itself ("auto"), of any trigger that
   * focus enters ("always"), or never. */
  focusTrigger?: 'auto' | 'always' | 'never'
  touchTrigger?: TouchTriggerMode
  isEnabled?: boolean
  /** Given, the owner alone decides; the tooltip then ignores pointer, focus and Escape. */
  isOpen?: boolean
  isDefaultOpen?: boolean
  onShow?: () => void
  onHide?: () => void
}

type BindElement = (element: Element | null) => void

export interface TooltipBinding {
  /** Binds the trigger: what is hovered and focused, and what the tooltip stands beside. */
  ref: BindElement
  /** The two roles of `ref` one by one, for a trigger whose tooltip stands beside another element. */
  positionRef: BindElement
  interactionRef: BindElement
  /** The tooltip's id while it is enabled, for the trigger's `aria-describedby`. */
  describedBy: string | undefined
  renderTooltip: (content: ReactNode) => ReactNode
}

const styles = stylex.create({
  // The gap to the trigger is part of the layer, so that the pointer can cross it without losing the tooltip.
  gap: { padding: spacing['1_5'], positionVisibility: 'anchors-visible' },
  surface: {
    backgroundColor: color.backgroundInverted,
    borderRadius: radius.element,
    color: color.textInverted,
    fontSize: text.supportingSize,
    fontWeight: font.weightNormal,
    lineHeight: text.supportingLeading,
    maxWidth: `calc(${spacing[10]} * 8)`,
    overflowWrap: 'anywhere',
    paddingBlock: spacing[1],
    paddingInline: spacing[2],
  },
})

/** A short description that shows while its trigger is hovered, focused by keyboard or tapped. */
export function useTooltip({
  placement = 'above',
  alignment = 'center',
  delay = 200,
  hideDelay = 0,
  focusTrigger = 'auto',
  touchTrigger = 'auto',
  isEnabled = true,
  isOpen: controlledIsOpen,
  isDefaultOpen = false,
  onShow,
  onHide,
}: TooltipOptions = {}): TooltipBinding {
  useInteractionModalityTracking()
  const layer = useLayer({ onShow, onHide })
  const { show, hide } = layer
  const isControlled = controlledIsOpen !== undefined
  const triggerRef = useRef<Element>(null)
  const { schedule, cancel } = useDelay()

  const hideNow = useCallback(() => {
    cancel()
    hide()
  }, [cancel, hide])
  const hideLater = useCallback(() => schedule(hide, hideDelay), [schedule, hide, hideDelay])

  const touch = useTouchTrigger({
    touchTrigger,
    isEnabled,
    isControlled,
    isOpen: layer.isOpen,
    layerId: layer.id,
    triggerRef,
    show,
    hide: hideNow,
  })

  const isWanted = isEnabled && (controlledIsOpen ?? isDefaultOpen)
  useLayoutEffect(() => {
    if (isWanted) show()
    else hideNow()
  }, [isWanted, show, hideNow])

  useLayerDismissal({
    isActive: layer.isOpen && !isControlled,
    onDismiss: hideNow,
    getContainer: () => triggerRef.current,
  })

  const latest = useLatest({
    isIdle: !isEnabled || isControlled,
    showLater: () => schedule(show, delay),
    hideLater,
    hideNow,
    focusTrigger,
    touch,
  })

  const bind = useMemo(() => {
    let release: (() => void) | undefined
    const interactionRef: BindElement = (element) => {
      const previous = triggerRef.current
      if (element === previous) return
      release?.()
      triggerRef.current = element
      release = element ? listen(element, latest) : undefined
      // The pointer will never leave what is gone.
      if (!element || (previous && !latest.current.isIdle)) latest.current.hideNow()
    }
    const positionRef: BindElement = layer.ref
    const ref: BindElement = (element) => {
      positionRef(element)
      interactionRef(element)
    }
    return { ref, positionRef, interactionRef }
  }, [latest, layer.ref])

  const renderTooltip = (content: ReactNode) =>
    layer.render(<div {...mergeProps(themeProps('tooltip'), stylex.props(styles.surface))}>{content}</div>, {
      placement,
      alignment,
      role: 'tooltip',
      xstyle: styles.gap,
      onMouseEnter: isControlled ? undefined : cancel,
      onMouseLeave: isControlled ? undefined : hideLater,
    })

  return { ...bind, describedBy: isEnabled ? layer.id : undefined, renderTooltip }
}

interface TriggerState {
  /** Pointer and focus have no say: the tooltip is disabled, or its owner decides. */
  isIdle: boolean
  showLater: () => void
  hideLater: () => void
  hideNow: () => void
  focusTrigger: NonNullable<TooltipOptions['focusTrigger']>
  touch: ReturnType<typeof useTouchTrigger>
}

function listen(trigger: Element, latest: { current: TriggerState }): () => void {
  const stop = new AbortController()
  const on = <Name extends keyof HTMLElementEventMap>(
    name: Name,
    handle: (event: HTMLElementEventMap[Name], state: TriggerState) => void,
  ) =>
    trigger.addEventListener(name, (event) => handle(event as HTMLElementEventMap[Name], latest.current), {
      signal: stop.signal,
    })

  on('pointerenter', (event, { touch, isIdle, showLater }) => {
    touch.handlePointerEnter(event)
    if (!isIdle && !touch.isTouchPointerRef.current) showLater()
  })
  // A finger also leaves when it is lifted; what a tap has opened stays.
  on('pointerleave', (_event, { touch, isIdle, hideLater }) => {
    if (!isIdle && !touch.isTouchPointerRef.current) hideLater()
  })
  on('pointerdown', (event, { touch, isIdle, hideNow }) => {
    if (!touch.handlePointerDown(event) && !isIdle && isActionTrigger(trigger)) hideNow()
  })
  on('focusin', (event, { isIdle, focusTrigger, showLater }) => {
    const counts = focusTrigger === 'always' || (event.target === trigger && isFocusable(trigger))
    if (isIdle || focusTrigger === 'never' || !counts || getInteractionModality() !== 'keyboard') return
    // What has just closed gives focus back. Nobody asks about the trigger then, and the next Escape is not
    // meant for its tooltip.
    const isGivenBack = event.relatedTarget instanceof Element && !event.relatedTarget.checkVisibility()
    if (!isGivenBack) showLater()
  })
  // A tap on the tooltip takes the focus away too; there a press elsewhere is what closes it.
  on('focusout', (_event, { touch, isIdle, hideLater }) => {
    if (!isIdle && !touch.isTouchInteraction()) hideLater()
  })
  return () => stop.abort()
}

/** One pending call at a time; it dies with the component. */
function useDelay() {
  const delay = useMemo(() => {
    let timer: ReturnType<typeof setTimeout> | undefined
    const cancel = () => clearTimeout(timer)
    const schedule = (act: () => void, milliseconds: number) => {
      cancel()
      timer = setTimeout(act, milliseconds)
    }
    return { schedule, cancel }
  }, [])
  useEffect(() => delay.cancel, [delay])
  return delay
}
