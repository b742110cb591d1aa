// Deleting a novel for good: what goes with it, and what other novels still need.
export { emptyRecycleBin, registerPurgeHandlers } from './handlers.ts'
export { purgeExpiredNovels } from './expiry.ts'
export { finishPurges, purgeProject } from './purge-project.ts'
export { listConversationsOfPurges } from './unfinished-purges.ts'
export { countsDays } from '../projects/retention.ts'
