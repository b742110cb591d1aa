import { accountStorage } from '../shell/index.ts'

/** Where the page keeps what a conversation has not sent yet. */
export const unsentTextKey = (sessionId: string) => `quillVane_unsent:${sessionId}`
export const unsentImagesKey = (sessionId: string) => `quillVane_unsentImages:${sessionId}`
export const unsentAnswersKey = (sessionId: string) => `quillVane_assistantUnsent:${sessionId}`

/** For a conversation that is deleted. */
export function forgetUnsent(sessionId: string): void {
  for (const keyOf of [unsentTextKey, unsentImagesKey, unsentAnswersKey])
    accountStorage.removeItem(keyOf(sessionId))
}
