import type { RefObject } from 'react'
import { useClickableContainer } from '../list/clickable-container.ts'
import { isTextField } from './text-field.ts'

/** Anything that can take focus; an editor's handle may stand in for an element. */
interface Focusable {
  focus: () => void
}

interface InputContainerOptions {
  containerRef: RefObject<HTMLElement | null>
  /** May look its element up when it is read. */
  inputRef: Readonly<{ current: Focusable | null }>
  disabled?: boolean
}

/** Makes the whole box around an input, or its description, answer a click as the input would. */
export function useInputContainer({ containerRef, inputRef, disabled = false }: InputContainerOptions) {
  return useClickableContainer({ containerRef, disabled, onClick: () => activate(inputRef.current) })
}

function activate(control: Focusable | null) {
  if (!control) return
  const isPressed = control instanceof HTMLElement && (isPopupTrigger(control) || !isTextField(control))
  // A pressed control has the focus as well, and the keyboard goes on from there.
  control.focus()
  if (isPressed) control.click()
}

/** A search field that lists suggestions opens them by typing; a button opens its popup by a press. */
function isPopupTrigger(element: HTMLElement): boolean {
  const popup = element.getAttribute('aria-haspopup')
  return popup !== null && popup !== 'false' && !(element instanceof HTMLInputElement)
}
