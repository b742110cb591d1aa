import * as stylex from '@stylexjs/stylex'
import { useCallback, useEffect, useMemo, useRef, type ReactNode } from 'react'
import { Button } from '../button/button.tsx'
import { attemptFocus, focusableDescendants, focusFirstDescendant } from '../focus/focusable.ts'
import { focusOutlineProps } from '../focus/outline.ts'
import { useFocusTrap } from '../focus/use-focus-trap.ts'
import { useEntryAnimation } from '../hooks/entry-animation.ts'
import { useLatest } from '../hooks/latest.ts'
import { mergeProps, type StyledProps } from '../hooks/merge-props.ts'
import { LayerDepthProvider } from '../layers/dismissal.ts'
import { useLayer, type AnchoredLayerProps, type LayerOptions } from '../layers/layer.tsx'
import { devWarn, useTranslator } from '../messages/index.ts'
import { stableClassName, themeProps } from '../theme/theme-props.ts'
import { color, radius, shadow, spacing } from '../tokens.stylex.ts'

export interface PopoverOptions extends StyledProps, Pick<LayerOptions, 'onShow' | 'onHide'> {
  hasLightDismiss?: boolean
  hasEscapeDismiss?: boolean
  /** Whether focus moves into the popover when it opens. */
  hasAutoFocus?: boolean
  hasSurface?: boolean
  /** The theme styles the surface as this component too. */
  surfaceTarget?: string
  /** A close button at the end of the content, seen only while it has focus. */
  hasCloseButton?: boolean
  closeButtonLabel?: string
  /** The accessible name, when the role is "dialog". */
  dialogLabel?: string
  role?: string
  isModal?: boolean
}

export interface ShowPopoverOptions {
  /** Leaves focus where it is, for this opening alone. */
  skipAutoFocus?: boolean
}

const CLOSE_ROW = 'data-velmor-popover-fallback-close'

const styles = stylex.create({
  // A box of its own, or the margins of the content would move the surface away from its trigger.
  content: {
    boxSizing: 'border-box',
    display: 'flow-root',
    maxWidth: `calc(100vw - ${spacing[4]})`,
    position: 'relative',
  },
  surface: {
    backgroundColor: color.backgroundPopover,
    borderRadius: radius.container,
    boxShadow: shadow.med,
  },
  closeRow: {
    bottom: spacing[0],
    clipPath: { default: 'inset(50%)', ':focus-within': 'none' },
    display: 'flex',
    insetInline: spacing[0],
    justifyContent: 'center',
    padding: spacing[2],
    position: { default: 'absolute', ':focus-within': 'static' },
  },
})

/** A panel beside its trigger that holds focus while it is open. The browser shows and places it. */
export function usePopover({
  onShow,
  onHide,
  xstyle,
  className,
  style,
  hasLightDismiss = true,
  hasEscapeDismiss = true,
  hasAutoFocus = true,
  hasSurface = true,
  surfaceTarget,
  hasCloseButton = true,
  closeButtonLabel,
  dialogLabel,
  role = 'dialog',
  isModal = true,
}: PopoverOptions = {}) {
  const translate = useTranslator()
  const entry = useEntryAnimation('grow')
  const skipsAutoFocus = useRef(false)
  const layer = useLayer({
    lightDismiss: hasLightDismiss,
    onShow,
    onHide: () => {
      skipsAutoFocus.current = false
      onHide?.()
    },
  })
  const { isOpen, hide, show: showLayer } = layer
  const isDialog = role === 'dialog'

  const { containerRef: contentRef } = useFocusTrap<HTMLDivElement>({
    isActive: isOpen,
    onEscape: hasEscapeDismiss || hasLightDismiss ? hide : undefined,
  })

  useEffect(() => {
    if (!isOpen || !hasAutoFocus || skipsAutoFocus.current) return undefined
    const frame = requestAnimationFrame(() => {
      if (contentRef.current) focusContent(contentRef.current, isDialog)
    })
    return () => cancelAnimationFrame(frame)
  }, [isOpen, hasAutoFocus, isDialog, contentRef])

  const show = useCallback(
    ({ skipAutoFocus = false }: ShowPopoverOptions = {}) => {
      skipsAutoFocus.current = skipAutoFocus
      showLayer()
    },
    [showLayer],
  )
  const { triggerRef, wasClosedByPress } = useTriggerPress(layer.ref, isOpen)
  const toggle = () => {
    if (isOpen || wasClosedByPress()) hide()
    else show()
  }

  if (isDialog && !dialogLabel) {
    devWarn('Popover', 'A dialog without a name: give dialogLabel, or the role "none"')
  }

  const render = (children: ReactNode, layerProps?: AnchoredLayerProps) => {
    const surfaceProps = themeProps('popover', {}, { legacyNames: ['popover-surface'] })
    const target = surfaceTarget && surfaceTarget !== 'popover' ? ` ${stableClassName(surfaceTarget)}` : ''
    return layer.render(
      <LayerDepthProvider>
        <div
          ref={contentRef}
          {...(isDialog && {
            role: 'dialog',
            'aria-modal': isModal || undefined,
            'aria-label': dialogLabel,
            tabIndex: -1,
          })}
          {...mergeProps(
            { ...surfaceProps, className: surfaceProps.className + target },
            focusOutlineProps.focusVisible(styles.content, hasSurface && styles.surface, entry, xstyle),
            className,
            style,
          )}
        >
          {children}
          {hasCloseButton && isOpen && (
            <div {...{ [CLOSE_ROW]: '' }} {...stylex.props(styles.closeRow)}>
              <Button
                variant="secondary"
                label={closeButtonLabel ?? translate('@velmor.popover.close')}
                onClick={hide}
              />
            </div>
          )}
        </div>
      </LayerDepthProvider>,
      layerProps,
    )
  }

  return {
    triggerRef,
    contentRef,
    anchorId: layer.anchorId,
    id: layer.id,
    isOpen,
    show,
    hide,
    toggle,
    render,
    triggerProps: {
      'aria-haspopup': isDialog ? 'dialog' : 'true',
      'aria-expanded': isOpen,
      'aria-controls': layer.id,
    } as const,
  }
}

/** The first control of the content, else the dialog itself, else whatever can take focus. */
function focusContent(content: HTMLElement, isDialog: boolean): void {
  const first =
    content.querySelector('[data-autofocus]') ??
    focusableDescendants(content).find((element) => !element.closest(`[${CLOSE_ROW}]`))
  if (attemptFocus(first)) return
  if (isDialog) content.focus()
  else focusFirstDescendant(content)
}

/**
 * A press on the trigger of an open popover is a press outside it: the browser has closed the popover before
 * the click arrives, and the click must not open it again.
 */
function useTriggerPress(anchorRef: (element: Element | null) => void, isOpen: boolean) {
  const latestIsOpen = useLatest(isOpen)
  return useMemo(() => {
    let current: Element | null = null
    let wasOpenAtPress = false
    let stopListening: AbortController | undefined
    return {
      triggerRef: (trigger: Element | null) => {
        if (trigger === current) return
        current = trigger
        anchorRef(trigger)
        stopListening?.abort()
        if (!trigger) return
        stopListening = new AbortController()
        const { signal } = stopListening
        // A press that never became a click has no say in what a key does later.
        const forgetPress = () => {
          wasOpenAtPress = false
        }
        const notePress = () => {
          wasOpenAtPress = latestIsOpen.current
          // Not before: a page has many triggers, and each would hear every letter that is typed.
          trigger.ownerDocument.addEventListener('keydown', forgetPress, {
            signal,
            capture: true,
            once: true,
          })
        }
        trigger.addEventListener('pointerdown', notePress, { signal })
      },
      wasClosedByPress: () => {
        const wasOpen = wasOpenAtPress
        wasOpenAtPress = false
        return wasOpen
      },
    }
  }, [anchorRef, latestIsOpen])
}
