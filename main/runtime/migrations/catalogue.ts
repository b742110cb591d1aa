import type { Migration } from './migration.ts'

/** Every entry in the order in which it runs. The order is part of the file format: new entries go at the end. */
export const MIGRATIONS: readonly Migration[] = []

export const SCHEMA_VERSION = 186
