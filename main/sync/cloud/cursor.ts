/**
 * How far something has been read: the first cursor that is one. Some servers leave the field empty where nothing has come, and
 * whoever kept that would never read on.
 */
export const firstCursor = (...said: readonly (string | undefined)[]): string =>
  said.find((cursor) => cursor && /^\d+$/.test(cursor)) ?? said.at(-1) ?? ''
