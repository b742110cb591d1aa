import { quillVane } from '../quill-vane.ts'
import type { ChangeSignal } from './use-read.ts'

/** Another window tells nobody what it has changed; the author sees it when they come back to this one. */
const whenSeenAgain: ChangeSignal = (listener) => {
  window.addEventListener('focus', listener)
  return () => window.removeEventListener('focus', listener)
}

/** For whoever reads what belongs to a novel. */
export const NOVEL_CHANGES: readonly ChangeSignal[] = [
  (listener) => quillVane.onMetadataApplied(listener),
  whenSeenAgain,
]
