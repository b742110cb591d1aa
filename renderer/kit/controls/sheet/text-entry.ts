import { isEditable } from '../../focus/focusable.ts'
import { isTextField } from '../../input/text-field.ts'

/** The control inside the body that brings up a keyboard when the target is pressed or has focus: the target
 * itself, or the control of the label around it. */
export function textEntryFor(target: EventTarget | null, body: HTMLElement): HTMLElement | undefined {
  if (!(target instanceof Element)) return undefined
  const control = isTextEntry(target) ? target : target.closest('label')?.control
  return control && isTextEntry(control) && body.contains(control) ? control : undefined
}

function isTextEntry(element: Element): element is HTMLElement {
  if (isTextField(element)) return !element.matches(':disabled') && !element.readOnly
  return isEditable(element)
}

/** Puts the keyboard away before a sheet moves: a field that keeps focus would be scrolled to on the way. */
export function leaveTextEntry(panel: HTMLElement, body: HTMLElement): void {
  const field = textEntryFor(document.activeElement, body)
  if (!field) return
  panel.focus({ preventScroll: true })
  if (document.activeElement === field) field.blur()
}
