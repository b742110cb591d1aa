import type { LocalDataPaths } from './account/data-paths.ts'
import type { Connection, LocalDatabase } from './database/local-database.ts'

/** Answers the mounted account's database, and throws once that runtime has closed it. */
export type DatabaseAccessor = () => LocalDatabase

type RegisterHandlers = (getDatabase: DatabaseAccessor) => void

/** The families of request handlers, in the order in which every mount registers them. */
export const HANDLER_REGISTRARS = [
  'registerAppHandlers',
  'registerLocalDataResetHandlers',
  'registerLocalStorageHandlers',
  'registerProjectHandlers',
  'registerChapterHandlers',
  'registerAssetHandlers',
  'registerProviderHandlers',
  'registerDashboardHandlers',
  'registerOutlineHandlers',
  'registerWritingTaskHandlers',
  'registerAgentHandlers',
  'registerMemoryHandlers',
  'registerPlotlineHandlers',
  'registerTimelineHandlers',
  'registerKnowledgeHandlers',
  'registerAiAssistantHandlers',
  'registerPitchBriefHandlers',
  'registerCreativeReferenceHandlers',
  'registerRankingsHandlers',
  'registerTemplateHandlers',
  'registerDeconstructionHandlers',
  'registerAssetGenerationHandlers',
  'registerAuthHandlers',
  'registerAccountDeletionHandlers',
  'registerAgentSkillHandlers',
  'registerMarketplaceHandlers',
  'registerMetadataSyncHandlers',
  'registerChapterYjsCollabHandlers',
  'registerExportHandlers',
  'registerAppPreferencesHandlers',
  'registerUnsavedTextHandlers',
  'registerUpdateHandlers',
  'registerNotificationHandlers',
  'registerWritingLexiconHandlers',
  'registerStyleProfileHandlers',
  'registerTextLintHandlers',
  'registerReviewHandlers',
  'registerHostedBatchHandlers',
  'registerWritingStatsHandlers',
  'registerAssistantImageHandlers',
  'registerSessionAttachmentHandlers',
  'registerTtsHandlers',
  'registerVoiceHandlers',
] as const

type Registrars = Record<(typeof HANDLER_REGISTRARS)[number], RegisterHandlers>

/**
 * The steps that start-up, account switch and shutdown take in subjects they do not know. The core owns
 * the order, a subject the step; until a subject fills a slot it gives the neutral answer below.
 */
export interface Slots extends Registrars {
  // While an account is being mounted
  installChapterTombstoneClosure: (database: LocalDatabase) => void
  /** Asked at each start before the next step, which is left out when they are there. */
  hasShippedSkills: (connection: Connection) => boolean
  seedBundledAgentSkills: (connection: Connection) => void
  initializeCreativeReferences: (database: LocalDatabase) => Promise<void>
  sweepStaleGenerationAttempts: (connection: Connection, now: number) => void
  pruneResolvedConflicts: (connection: Connection, maxAgeMs: number, now: number) => void
  sweepStaleStagedMedia: (paths: LocalDataPaths) => Promise<void>
  collectAssistantImages: (database: LocalDatabase, paths: LocalDataPaths) => Promise<void>
  /** Files that were given to conversations which are gone. */
  removeStrayAttachments: (database: LocalDatabase, paths: LocalDataPaths) => Promise<void>
  pruneProviderDiagnostics: (paths: LocalDataPaths) => Promise<void>
  replayChapterSpool: (database: LocalDatabase, paths: LocalDataPaths) => Promise<SpoolReplay>
  startStorageMaintenance: (database: LocalDatabase, paths: LocalDataPaths) => void
  setAssistantRunStateChangeListener: (listener: () => void) => void

  // When the mounted account becomes active
  resumeUpdateChecks: () => void
  initGatewayModelCatalogCache: () => void
  installCloudSync: (database: LocalDatabase) => void
  startGatewayModelSyncWiring: () => void
  initConsistencyReviewWiring: (database: LocalDatabase) => void
  startMarketplaceUpdateCheckerWiring: (getDatabase: DatabaseAccessor) => void
  resumeNamingConversations: (database: LocalDatabase) => Promise<void>

  // Work that a terminal action asks about
  countActiveAiAssistantTasks: () => number
  countActiveRuns: (database: LocalDatabase) => { active: number; waitingUser: number }
  countSessionsWithActiveRun: (database: LocalDatabase) => number
  countActiveGenerationStreams: () => number
  countPendingReviews: (database: LocalDatabase) => number
  isVoiceCapturing: () => boolean

  // Ending that work
  cancelAssistantTasks: () => void
  cancelSubagents: () => void
  cancelGenerationStreams: () => void
  stopVoiceCapture: () => Promise<void>
  drainToolExecutions: (timeoutMs: number) => Promise<void>
  abortAndFlushAllRuns: () => Promise<void>
  /** Closes every run that is running or waits for the author, and answers their ids. */
  interruptNonTerminalRuns: (connection: Connection, reasonCode: string, now: number) => string[]
  interruptNonTerminalSubagents: (connection: Connection, now: number) => void
  recoverDeconstructionTasks: (connection: Connection, now: number) => void
  /** Brings to other computers what was written just now, as far as that goes in a moment. */
  sendLastChanges: (database: LocalDatabase) => Promise<void>
  closePublicWebReader: () => Promise<void>
  disposeConsistencyReviewScheduler: () => void
  /** Rejects unless every edit that is still in the crash spool has reached the journal. */
  flushChapterRecoverySpool: (timeoutMs: number) => Promise<void>
  disposeChapterDocumentServices: () => void

  // Forgetting an account that has left
  renewPublicWebTransport: () => void

  /** The machine has slept. */
  onResume: () => void
}

interface SpoolReplay {
  replayed: number
  corrupt: number
  failed: number
}

const nothing = () => {}
const settled = async () => {}
const none = () => 0

const noHandlers = Object.fromEntries(
  HANDLER_REGISTRARS.map((name) => [name, nothing]),
) as unknown as Registrars

const NEUTRAL: Slots = {
  ...noHandlers,
  installChapterTombstoneClosure: nothing,
  hasShippedSkills: () => false,
  seedBundledAgentSkills: nothing,
  initializeCreativeReferences: settled,
  sweepStaleGenerationAttempts: nothing,
  pruneResolvedConflicts: nothing,
  sweepStaleStagedMedia: settled,
  collectAssistantImages: settled,
  removeStrayAttachments: settled,
  pruneProviderDiagnostics: settled,
  replayChapterSpool: async () => ({ replayed: 0, corrupt: 0, failed: 0 }),
  startStorageMaintenance: nothing,
  setAssistantRunStateChangeListener: nothing,
  resumeUpdateChecks: nothing,
  initGatewayModelCatalogCache: nothing,
  installCloudSync: nothing,
  startGatewayModelSyncWiring: nothing,
  initConsistencyReviewWiring: nothing,
  startMarketplaceUpdateCheckerWiring: nothing,
  resumeNamingConversations: settled,
  countActiveAiAssistantTasks: none,
  countActiveRuns: () => ({ active: 0, waitingUser: 0 }),
  countSessionsWithActiveRun: none,
  countActiveGenerationStreams: none,
  countPendingReviews: none,
  isVoiceCapturing: () => false,
  cancelAssistantTasks: nothing,
  cancelSubagents: nothing,
  cancelGenerationStreams: nothing,
  stopVoiceCapture: settled,
  drainToolExecutions: settled,
  abortAndFlushAllRuns: settled,
  interruptNonTerminalRuns: () => [],
  interruptNonTerminalSubagents: nothing,
  recoverDeconstructionTasks: nothing,
  sendLastChanges: settled,
  closePublicWebReader: settled,
  disposeConsistencyReviewScheduler: nothing,
  flushChapterRecoverySpool: settled,
  disposeChapterDocumentServices: nothing,
  renewPublicWebTransport: nothing,
  onResume: nothing,
}

/** What one subject does when the core reaches its steps. */
export type Subsystem = Partial<Slots>

/** Several subjects may take these steps, one after another in the order of the subjects. */
const SHARED: ReadonlySet<string> = new Set([...HANDLER_REGISTRARS, 'onResume'])

/**
 * Puts the subjects together. A slot that does not exist is a fault of the program, and so is one filled twice that
 * is not shared.
 */
export function fillSlots(subsystems: readonly Subsystem[]): Slots {
  const steps = new Map<string, ((...input: never[]) => unknown)[]>()
  for (const subsystem of subsystems) {
    for (const [name, step] of Object.entries(subsystem)) {
      if (!(name in NEUTRAL)) throw new Error(`There is no slot named ${name}.`)
      const before = steps.get(name) ?? []
      if (before.length && !SHARED.has(name)) throw new Error(`The slot ${name} is filled twice.`)
      steps.set(name, [...before, step])
    }
  }
  const slots: Record<string, unknown> = { ...NEUTRAL }
  for (const [name, [first, ...others]] of steps) {
    slots[name] = others.length
      ? (...input: never[]) => {
          for (const step of [first, ...others]) step?.(...input)
        }
      : first
  }
  return slots as unknown as Slots
}
