import type { SheetMotion } from './sheet-motion.ts'
import { textEntryFor } from './text-entry.ts'

/** A browser on iOS, where all of them are WebKit. */
export function isIosWebKit(): boolean {
  return /iP(hone|ad|od)/.test(navigator.userAgent)
}

/**
 * On iOS the keyboard goes down and the page jumps whenever focus is nowhere, be it between two fields. So
 * focus goes to the next field at once, and to the sheet when there is none.
 */
export function keepIosFocus(
  panel: HTMLElement,
  body: HTMLElement,
  getMotion: () => SheetMotion | undefined,
  signal: AbortSignal,
): void {
  let pressed: HTMLElement | undefined
  const notePress = ({ target }: PointerEvent) => {
    pressed = textEntryFor(target, body)
  }
  const forgetPress = () => {
    pressed = undefined
  }
  const passOn = ({ target, relatedTarget }: FocusEvent) => {
    const left = textEntryFor(target, body)
    if (!left || !getMotion()?.isFullyOpen()) return
    // A press on a label first takes focus away, and then gives it to the field.
    const next = textEntryFor(relatedTarget, body) ?? pressed
    forgetPress()
    if (next && next !== left) next.focus({ preventScroll: true })
    else if (!relatedTarget) panel.focus({ preventScroll: true })
  }
  body.addEventListener('pointerdown', notePress, { signal })
  // A finger that moves scrolls, or drags the sheet.
  body.addEventListener('pointermove', forgetPress, { signal })
  body.addEventListener('focusout', passOn, { signal })
}
