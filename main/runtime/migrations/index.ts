// The schema of the account database, from its first version to its last.
export { createEmptyAccountDatabase } from './empty-database.ts'
export { MIGRATIONS, SCHEMA_VERSION } from './catalogue.ts'
export { type Migration, tableHasColumn } from './migration.ts'
export { MigrationStepError, runMigrations } from './runner.ts'
export { assertCanonicalLocalSchema, LocalDataSchemaIncompatibleError } from './schema-guard.ts'
