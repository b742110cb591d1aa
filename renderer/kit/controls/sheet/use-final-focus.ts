import { useEffect, type RefObject } from 'react'
import { attemptFocus } from '../../focus/focusable.ts'
import { useLatest } from '../../hooks/latest.ts'

/** Moves focus to its target when the caller has gone: right after its dialog gave it back to where it was. */
export function useFinalFocus(targetRef: RefObject<HTMLElement | null> | undefined): void {
  const latest = useLatest(targetRef)
  useEffect(() => () => focusWhenFree(latest.current?.current), [latest])
}

/** A dialog that was opened from the sheet keeps focus as long as it is there, and has nowhere to return it. */
function focusWhenFree(target: HTMLElement | null | undefined): void {
  if (!target || attemptFocus(target)) return
  const focusIfLost = () => {
    if (document.activeElement === document.body) target.focus()
  }
  document.activeElement?.closest('dialog')?.addEventListener('close', focusIfLost, { once: true })
}
