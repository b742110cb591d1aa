/** From the split of a manuscript to the last chapter in the database. */
export const IMPORT_TIMEOUT_MS = 120_000
