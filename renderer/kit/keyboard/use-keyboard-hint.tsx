/*
 * Ties a popover layer to the focus and key events of a group. Focus from outside anchors and
 * opens the layer, moves within the group carry the anchor along, and every ending goes through
 * `settle`. Progress is kept in a ref, so handlers read it at once and changing it causes no
 * render. The hint shows only if the caller also renders `hintElement`.
 */
import * as stylex from '@stylexjs/stylex'
import { useEffect, useRef, type FocusEvent, type KeyboardEvent, type ReactNode } from 'react'
import { useLayer } from '../layers/layer.tsx'
import { useTranslator } from '../messages/provider.tsx'
import { color, layout, radius, shadow, spacing, text } from '../tokens.stylex.ts'
import { Kbd } from './kbd.tsx'
import { ARROW_KEYS } from './keys.ts'

interface KeyboardHintOptions {
  orientation?: keyof typeof ARROW_HINT_KEYS
  dismissAfterMs?: number
  isEnabled?: boolean
}

interface KeyboardHint {
  /** Belongs beside the group. */
  hintElement: ReactNode
  /** These three belong on the group's container. */
  onFocus: (event: FocusEvent<HTMLElement>) => void
  onBlur: (event: FocusEvent<HTMLElement>) => void
  onKeyDown: (event: Pick<KeyboardEvent, 'key'>) => void
}

/**
 * Each name becomes a `Kbd` of its own, so "both" gives four separate caps, not one chord.
 */
const ARROW_HINT_KEYS = {
  horizontal: ['left', 'right'],
  vertical: ['up', 'down'],
  both: ['left', 'right', 'up', 'down'],
} as const

/**
 * `marginBlockStart` makes the gap to the control, as no `offset` is passed to the layer. Presses
 * go through the hint to what lies beneath.
 */
const styles = stylex.create({
  layer: {
    marginBlockStart: spacing[2],
    paddingBlock: spacing[1],
    paddingInline: spacing[2],
    borderWidth: layout.borderWidth,
    borderStyle: 'solid',
    borderColor: color.border,
    borderRadius: radius.element,
    backgroundColor: color.backgroundPopover,
    boxShadow: shadow.low,
    color: color.textSecondary,
    fontSize: text.supportingSize,
    lineHeight: text.supportingLeading,
    pointerEvents: 'none',
  },
  keys: { display: 'inline-flex', alignItems: 'center', gap: spacing[1] },
  words: { marginInlineStart: spacing[1] },
})

/**
 * Says once, under the control that the keyboard has just reached, that the arrow keys move on from there. The
 * first arrow key, the way out of the group or a few seconds end it for good.
 */
export function useKeyboardHint({
  orientation = 'horizontal',
  dismissAfterMs = 3000,
  isEnabled = true,
}: KeyboardHintOptions = {}): KeyboardHint {
  const translate = useTranslator()
  const state = useRef<{ isDismissed: boolean; isVisible: boolean; timer?: ReturnType<typeof setTimeout> }>({
    isDismissed: false,
    isVisible: false,
  })
  // `onHide` also fires when the layer closes without `dismiss`, so the timer and the anchor are
  // cleared then too.
  const layer = useLayer({ mode: 'context', onHide: settle })
  const { ref: anchor } = layer

  /** The hint is gone, for whatever reason; it may come back unless it was dismissed. */
  function settle() {
    clearTimeout(state.current.timer)
    state.current.isVisible = false
    anchor(null)
  }

  function dismiss() {
    state.current.isDismissed = true
    layer.hide()
    // `hide` skips `onHide` when the layer was still waiting to open, so this call cleans up that
    // case. After a normal hide it runs a second time without effect.
    settle()
  }

  function show(element: Element) {
    // The anchor must be set before `show`, which passes it to the browser as the popover's
    // source.
    anchor(element)
    layer.show()
    state.current.isVisible = true
    clearTimeout(state.current.timer)
    state.current.timer = setTimeout(dismiss, dismissAfterMs)
  }

  useEffect(() => {
    // On unmount the timer must not fire later, and the anchor name must not stay on an element
    // that outlives the hook.
    const current = state.current
    return () => {
      clearTimeout(current.timer)
      anchor(null)
    }
  }, [anchor])

  // `relatedTarget` is where focus came from on focus and where it goes on blur. When it is null,
  // as when the window loses focus, the answer is false.
  const isInside = (event: FocusEvent<HTMLElement>) => event.currentTarget.contains(event.relatedTarget)

  return {
    onFocus(event) {
      if (state.current.isDismissed || !isEnabled) return
      // Focus by pointer usually fails `:focus-visible`, and a move between items is no arrival.
      if (!event.target.matches(':focus-visible') || isInside(event)) return
      show(event.target)
    },
    onBlur(event) {
      if (!state.current.isVisible) return
      // The timer is not restarted here, so moving about inside does not prolong the hint.
      if (isInside(event)) anchor(event.relatedTarget)
      else dismiss()
    },
    onKeyDown(event) {
      // An arrow key pressed while no hint is visible does not use it up.
      if (state.current.isVisible && ARROW_KEYS.has(event.key)) dismiss()
    },
    hintElement: layer.render(
      <span aria-hidden="true">
        <span {...stylex.props(styles.keys)}>
          {ARROW_HINT_KEYS[orientation].map((key) => (
            <Kbd key={key} keys={key} />
          ))}
        </span>
        <span {...stylex.props(styles.words)}>{translate('@velmor.keyboardHint.toNavigate')}</span>
      </span>,
      { placement: 'below', alignment: 'start', xstyle: styles.layer },
    ),
  }
}
