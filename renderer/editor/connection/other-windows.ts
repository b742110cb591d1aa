let channel: BroadcastChannel | undefined
const otherWindows = () => (channel ??= new BroadcastChannel('quillVane_savedChapters'))

/** Tells the other windows that this one has saved words in the chapter. */
export const tellSaved = (chapterId: string): void => otherWindows().postMessage(chapterId)

/**
 * Calls the function when the author comes to this window and has written in the chapter in another one. The result takes that
 * back.
 */
export function onBackFromElsewhere(chapterId: string, catchUp: () => void): () => void {
  let isBehind = false
  const hear = ({ data }: MessageEvent<string>) => {
    if (data === chapterId) isBehind = true
  }
  const come = () => {
    if (isBehind) catchUp()
    isBehind = false
  }
  otherWindows().addEventListener('message', hear)
  window.addEventListener('focus', come)
  return () => {
    otherWindows().removeEventListener('message', hear)
    window.removeEventListener('focus', come)
  }
}
