// What the cards that ask the author something have in common.
export { keepUnsent, readUnsent } from '../../unsent-storage.ts'
export { errorCodeOf } from './error-code.ts'
export { RunContext, useRunIdentity } from './run-context.ts'
export { useKeptFocus } from './use-kept-focus.ts'
export { giveWordsForNo, takeWordsForNo } from './words-for-no.ts'
export { useSending } from './use-sending.ts'
