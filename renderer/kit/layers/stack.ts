// Which overlay does Escape close? Exactly one: the topmost that is present, and none while the author is
// composing text. Every open layer registers here; one listener on the document serves them all and exists
// only while there is a layer.

export type EscapeBehavior = 'close' | 'block'

interface LayerEntry {
  /** The identity of the layer; it keeps its place among equals when it registers again. */
  token: object
  /** How deeply the layer is nested in others. */
  depth: number
  /** A blocking layer takes Escape without closing, and shields the layers below it. */
  behavior: EscapeBehavior
  getContainer: () => Element | null | undefined
  /** Whether the layer takes part now. */
  isPresent: () => boolean
  dismiss: () => void
}

/** The key code under which an input method takes a key press for itself. */
export const IME_PROCESSING_KEY_CODE = 229

let entries: readonly LayerEntry[] = []
const sequences = new WeakMap<object, number>()
let lastSequence = 0
let isComposing = false

/** Puts a layer on the stack and answers the function that takes it off again. */
export function registerLayer(entry: LayerEntry): () => void {
  if (!sequences.has(entry.token)) sequences.set(entry.token, ++lastSequence)
  if (entries.length === 0) listen()
  entries = [...entries, entry]
  return () => {
    if (!entries.includes(entry)) return
    entries = entries.filter((other) => other !== entry)
    if (entries.length === 0) stopListening()
  }
}

/** Positive when `a` lies above `b`: nested deeper, else contained in it, else opened later. */
export function compareEntries(a: LayerEntry, b: LayerEntry): number {
  if (a.depth !== b.depth) return a.depth - b.depth
  const outer = b.getContainer()
  const inner = a.getContainer()
  if (inner && outer && inner !== outer) {
    if (outer.contains(inner)) return 1
    if (inner.contains(outer)) return -1
  }
  return sequenceOf(a) - sequenceOf(b)
}

function sequenceOf(entry: LayerEntry): number {
  return sequences.get(entry.token) ?? 0
}

function topmostEntry(): LayerEntry | undefined {
  let topmost: LayerEntry | undefined
  for (const entry of entries) {
    if (entry.isPresent() && (!topmost || compareEntries(entry, topmost) > 0)) topmost = entry
  }
  return topmost
}

export function isTopmostLayer(token: object): boolean {
  return topmostEntry()?.token === token
}

export function isTextComposing(): boolean {
  return isComposing
}

interface KeyPress {
  isComposing?: boolean
  keyCode?: number
}

/** Whether a key press belongs to an input method. Such a press never acts, whatever the key. Takes the
 * browser's event or React's, which says nothing of composition itself. */
export function isImeKeyEvent(event: KeyPress & { nativeEvent?: KeyPress }): boolean {
  const press = event.nativeEvent ?? event
  return press.isComposing === true || press.keyCode === IME_PROCESSING_KEY_CODE
}

function listen(): void {
  document.addEventListener('keydown', dispatchEscape)
  document.addEventListener('compositionstart', startComposing, true)
  document.addEventListener('compositionend', endComposing, true)
  document.addEventListener('blur', endComposing, true)
}

function stopListening(): void {
  document.removeEventListener('keydown', dispatchEscape)
  document.removeEventListener('compositionstart', startComposing, true)
  document.removeEventListener('compositionend', endComposing, true)
  document.removeEventListener('blur', endComposing, true)
  isComposing = false
}

function startComposing(): void {
  isComposing = true
}

function endComposing(): void {
  isComposing = false
}

/** Preventing the default action also keeps the browser from closing a native popover or dialog of its own
 * accord, which would be a second layer for one key press. */
function dispatchEscape(event: KeyboardEvent): void {
  if (event.key !== 'Escape') return
  const topmost = topmostEntry()
  if (isImeKeyEvent(event)) {
    if (topmost) event.preventDefault()
    return
  }
  if (event.defaultPrevented || !topmost) return
  event.preventDefault()
  if (topmost.behavior === 'close') topmost.dismiss()
}
