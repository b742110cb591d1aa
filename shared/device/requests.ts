import type { ActiveWorkKind } from './active-work.ts'

/** What is about to end a window, when it is asked to save and to take no more input. */
export const FREEZE_REASONS = ['close', 'update', 'reset'] as const
export type FreezeReason = (typeof FREEZE_REASONS)[number]

/** Why a reset did not even begin. */
export const PRE_TERMINAL_RESET_CODES = [
  'RUNTIME_UNAVAILABLE',
  'ADMISSION_UNAVAILABLE',
  'ADMIT_FAILED',
  /** The data folder is a link or a disk of its own, which no rename can move away. */
  'DATA_FOLDER_FIXED',
  /** A window holds text that could not be saved. */
  'SAVE_FAILED',
  'UNKNOWN',
] as const
export type PreTerminalResetCode = (typeof PRE_TERMINAL_RESET_CODES)[number]

export type ResetAnswer =
  /** The program clears the device and starts anew by itself. */
  | { status: 'terminal_reset_started' }
  | { status: 'refused_active_work'; activeKinds: ActiveWorkKind[] }
  | { status: 'failed_before_terminal'; code: PreTerminalResetCode }
  | { status: 'cancelled_by_author' }

/** What a reset would take away, counted over all accounts of this device. */
export type ResetPreview =
  | {
      status: 'ready'
      accountCount: number
      projectCount: number
      /** Changes that the cloud has not taken yet. */
      pendingSyncOperationCount: number
      /** Covers and pictures that exist nowhere else. */
      localOnlyMediaCount: number
    }
  | { status: 'unavailable' }

export type ResetFailureCode = 'profile_rename_failed' | 'profile_busy'
export type ResetRevocation = 'confirmed' | 'unconfirmed' | 'not_authenticated'

/** What became of a reset, told once after the start that followed it. */
export type StartupNotice =
  | { status: 'reset_failed'; code: ResetFailureCode; remoteSessionMayBeRevoked: boolean }
  | { status: 'reset_completed'; revocation: ResetRevocation; trashCleanup: 'pending' | 'complete' }

export type Acknowledgement = 'acknowledged' | 'already_acknowledged' | 'absent' | 'ignored'

export interface MaintenanceReport {
  completedAt: number
  reclaimedBytes: number
}

/** What the program keeps on this computer, by the sizes of its files. */
export interface LocalStorageUsage {
  measuredAt: number
  /** False when something could not be looked at. */
  complete: boolean
  totalBytes: number
  /** Null while nobody is signed in. */
  currentAccount: {
    databaseBytes: number
    /** What was written last, and is not in the database file yet. */
    walBytes: number
    mediaBytes: number
    recoveryBytes: number
    cacheBytes: number
    otherBytes: number
  } | null
  otherAccountsBytes: number
  sharedBytes: number
  /** What a reset has moved away, and nobody has deleted yet. */
  pendingResetBytes: number
  /** Null when unknown. */
  reclaimableBytes: number | null
  maintenanceSupported: boolean
  lastMaintenance: MaintenanceReport | null
}

export interface DeviceRequests {
  appStorageUsage: { input: void; result: LocalStorageUsage }
  appResetAllData: { input: void; result: ResetAnswer }
  appResetPreview: { input: void; result: ResetPreview }
  appGetStartupNotices: { input: void; result: StartupNotice | null }
  appAckStartupNotice: { input: void; result: { result: Acknowledgement } }
}
