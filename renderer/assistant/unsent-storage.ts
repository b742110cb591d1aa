import { accountStorage } from '../shell/index.ts'

/** Where the page keeps what a conversation has not sent yet. */
export const unsentTextKey = (sessionId: string) => `quillVane_unsent:${sessionId}`
export const unsentImagesKey = (sessionId: string) => `quillVane_unsentImages:${sessionId}`

/** For a conversation that is deleted. */
export function forgetUnsent(sessionId: string): void {
  accountStorage.removeItem(unsentTextKey(sessionId))
  accountStorage.removeItem(unsentImagesKey(sessionId))
}
