// What an author has decided about hints and models, once and for all.
export { registerStyleProfileHandlers } from './handlers.ts'
export {
  getSuppressionSnapshot,
  listStyleProfileEntries,
  recordModelPreference,
  revokeStyleProfileEntry,
  upsertSuppression,
} from './style-profile.ts'
