const HUSH = 'quillVane_hush'
let channel: BroadcastChannel | undefined

const otherWindows = () => (channel ??= new BroadcastChannel(HUSH))

/** Whoever reads aloud or listens stops, in every window: somebody else is about to. */
export function hush(): void {
  window.dispatchEvent(new Event(HUSH))
  otherWindows().postMessage(null)
}

/** The result takes that back. */
export function onHush(listener: () => void): () => void {
  window.addEventListener(HUSH, listener)
  otherWindows().addEventListener('message', listener)
  return () => {
    window.removeEventListener(HUSH, listener)
    otherWindows().removeEventListener('message', listener)
  }
}
