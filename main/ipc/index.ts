// The gate between pages and the main process: requests in, answers and pushes out.
export { AppIpcError, AuthorIpcError, refusal } from './errors/app-errors.ts'
export { redactSecretText, sanitizeErrorText } from './errors/redact.ts'
export { sanitizeError, surfacingLedgerRefusals } from './errors/sanitize-error.ts'
export { answer, answerRequest, clearAccountIpcHandlers, noInput } from './gateway.ts'
export { broadcastToAllWindows, type Page, setPushTargets } from './page.ts'
export { requireSeen } from './require-seen.ts'
