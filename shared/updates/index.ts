import type { ActiveWorkKind } from '../device/index.ts'

/** A version that can be had. */
export interface Release {
  version: string
  releaseName: string | null
  releaseDate: string | null
  /** As Markdown. */
  releaseNotes: string | null
}

type UpdateStatus =
  | 'idle'
  | 'checking'
  | 'available'
  | 'not-available'
  | 'downloading'
  | 'downloaded'
  | 'error'
  /** This program installs no updates. */
  | 'unsupported'
  /** Somebody else does, such as the store that it came from. */
  | 'package-managed'

export interface UpdateState {
  status: UpdateStatus
  currentVersion: string
  /** Where the store that looks after this program shows it. */
  storeProductId: string | null
  info: Release | null
  progress: { percent: number } | null
  error: 'UPDATE_FAILED' | 'NOTIFICATION_SAVE_FAILED' | null
  /** The author does not want the offered version. */
  skipped: boolean
}

/** What an author would have to end before an update is installed, with the way there. */
export type BlockingWork =
  | { kind: 'session'; sessionId: string; runId: string }
  | { kind: 'chapter'; chapterId: string; projectId: string }

export type InstallAnswer =
  /** The program ends, and what installs the update has been started. */
  | { status: 'installing' }
  | { status: 'blocked'; activeKinds: ActiveWorkKind[]; targets: BlockingWork[] }
  | { status: 'failed'; code: InstallFailure }

export type InstallFailure =
  | 'NOT_DOWNLOADED'
  | 'RUNTIME_UNAVAILABLE'
  | 'ADMISSION_FAILED'
  /** A window holds text that could not be saved. */
  | 'SAVE_FAILED'
  | 'SHUTDOWN_FAILED'
  | 'INSTALL_FAILED'

/** What one version has brought, by the language of the interface. */
export interface ReleaseNotes {
  version: string
  locales: Partial<Record<string, { markdown: string }>>
}

export interface UpdateRequests {
  updateGetState: { input: void; result: UpdateState }
  updateCheck: { input: void; result: UpdateState }
  updateDownload: { input: void; result: UpdateState }
  updateInstall: { input: void; result: InstallAnswer }
  updateSkipVersion: { input: { version: string }; result: UpdateState }
  updateReleaseNotes: {
    /** One version, or all. */
    input: { version?: string; refresh?: boolean } | undefined
    result: { currentVersion: string; entries: ReleaseNotes[] }
  }
  updateReadReleaseNotes: { input: { version: string }; result: void }
  updateOpenStore: { input: void; result: { status: 'opened' | 'failed' | 'unavailable' } }
}
