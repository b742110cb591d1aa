// Proofs that an author's words survive whatever happens to the machine, with real processes and real files.
export { proveThatKilledAnswersGoOn } from './answers.ts'
export { proveThatDamageIsSetAside } from './damage.ts'
export { proveThatKilledDecisionsAreWhole } from './decisions.ts'
export { countFlushes } from './flushes.ts'
export { proveThatAFullDiskIsTold } from './full-disk.ts'
export { proveThatKillingLosesNothing } from './kill.ts'
export { proveThatKilledSyncLosesNothing } from './sync.ts'
