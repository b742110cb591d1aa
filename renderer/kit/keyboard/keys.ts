import { isTextField } from '../input/text-field.ts'

type KeyPress = Pick<KeyboardEvent, 'key' | 'ctrlKey' | 'metaKey'>

export const ARROW_KEYS: ReadonlySet<string> = new Set(['ArrowUp', 'ArrowDown', 'ArrowLeft', 'ArrowRight'])

/** Whether the key types a character. The space is left to the caller, for whom it may mean a press. */
export function isPrintableCharacter({ key, ctrlKey, metaKey }: KeyPress): boolean {
  return key.length === 1 && key !== ' ' && !ctrlKey && !metaKey
}

interface ClientHints {
  userAgentData?: { platform?: string }
}

export function isApplePlatform(): boolean {
  if (typeof navigator === 'undefined') return false
  const hint = (navigator as ClientHints).userAgentData?.platform?.trim().toLowerCase()
  if (hint && hint !== 'unknown') return hint.includes('mac')
  return /Mac|iPhone|iPad|iPod/.test(navigator.platform)
}

/** Whether a navigation key belongs to the text caret of the element in which it was pressed. */
export function shouldDeferToCaret(target: EventTarget | null, key: string): boolean {
  if (!(target instanceof Element)) return false
  const editable = target.closest('[contenteditable]:not([contenteditable="false"])')
  if (editable) {
    const selection = editable.ownerDocument.getSelection()
    return (selection !== null && !selection.isCollapsed) || editable.textContent !== ''
  }
  if (!isTextField(target)) return false

  const { selectionStart, selectionEnd, value } = target
  if (selectionStart === null || selectionStart !== selectionEnd) return true
  if (key === 'ArrowLeft' || key === 'ArrowUp' || key === 'Home') return selectionStart > 0
  if (key === 'ArrowRight' || key === 'ArrowDown' || key === 'End') return selectionStart < value.length
  return false
}
