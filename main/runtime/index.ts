// The core that every subject stands on: the account, its database, admission of work, and the way down.
export { atOneMoment, type Env, systemEnv } from './env.ts'
export { accountRuntime, AccountRuntimeBoundary } from './account/account-runtime.ts'
export { registerAccountCache, resetAccountCaches } from './account/account-caches.ts'
export {
  APP_DATA_DIR_NAME,
  type LocalDataPaths,
  localDataPaths,
  resolveLocalDataPaths,
  selectAccountDataPaths,
} from './account/data-paths.ts'
export {
  configureDataProfile,
  getWindowsStoreProfile,
  type WindowsStoreProfile,
  WindowsStoreProfileError,
} from './account/profile.ts'
export { type ActiveWorkKind, normalizeActiveWorkKinds } from './admission/active-work.ts'
export { runtimeAdmissionGate, type WorkLease } from './admission/admission-gate.ts'
export { runThread, ThreadFailedError, type ThreadRun } from './admission/run-thread.ts'
export { type WorkerSpawnSpec, workerSupervisor } from './admission/worker-supervisor.ts'
export { accessTo } from './database/access.ts'
export { runFullIntegrityCheck, scheduleFullIntegrityCheck } from './database/integrity-check.ts'
export { deviceConnectionOf } from './database/device-database.ts'
export { connectNews, noteChange } from './database/news.ts'
export {
  deleteSettings,
  readDatedSetting,
  readSetting,
  SETTING_KEYS,
  writeSetting,
} from './database/settings.ts'
export {
  type Connection,
  type LocalDataStatus,
  LocalDatabase,
  LocalDatabaseClosedError,
  type WriteClass,
} from './database/local-database.ts'
export {
  type Loss,
  allowEmptyShelf,
  leaveDamagedLog,
  noteNovels,
  type SetAside,
  setAsideLostData,
  setDamagedAside,
} from './database/set-aside.ts'
export { statement } from './database/statement.ts'
export { runInTransaction } from './database/transaction.ts'
export { LocalDataWriteError } from './database/write-queue.ts'
export {
  assistantRuntimeLanguage,
  authorLanguage,
  dialogLanguage,
  type NarrativeLanguage,
  recallLanguage,
  rememberLanguage,
} from './language.ts'
export { digestOf } from './digest.ts'
export { giveWay, noteKey } from './give-way.ts'
export { flushFolder, writeDurableFile } from './files/durable-file.ts'
export { listFolder } from './files/list-folder.ts'
export { isMissing } from './files/missing.ts'
export { storageTroubleOf, writeRefusalOf } from './files/storage-trouble.ts'
export {
  AssistantQuitCoordinator,
  assistantQuitDialogCopy,
  scheduleQuitIdleCheck,
} from './lifecycle/quit-coordinator.ts'
export * from './lifecycle/limits.ts'
export { activeRuntimeLifecycle, createProductionRuntimeLifecycle } from './lifecycle/production-lifecycle.ts'
export type { PrepareForExitResult, QuiesceReason, RuntimeLifecycle } from './lifecycle/runtime-lifecycle.ts'
export { runtimeShutdownRegistry } from './lifecycle/shutdown-registry.ts'
export { describeErrorMetadata } from './log/error-metadata.ts'
export { logErrorMetadata, logMetadata, warnErrorMetadata, warnMetadata } from './log/log.ts'
export { createEmptyAccountDatabase } from './migrations/index.ts'
export { pauseEvery } from './pause-every.ts'
export { definePorts, unansweredPorts } from './ports.ts'
export { SerialQueue } from './serial-queue.ts'
export { type DatabaseAccessor, fillSlots, HANDLER_REGISTRARS, type Slots, type Subsystem } from './slots.ts'
