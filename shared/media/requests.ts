import type { ProjectRecord } from '../novel/index.ts'
import type { AssetDetail } from '../story/index.ts'
import type { AssistantImageReference } from './assistant-image.ts'

/** What a picture is picked for. */
export type ImagePurpose = 'project-cover' | 'asset-cover'

/** A picture that the author picked but that nothing refers to yet. */
export interface StagedImage {
  token: string
  purpose: ImagePurpose
  origin: 'upload'
  /** Where the page can show it meanwhile. */
  rendererUrl: string
  mimeType: string
  createdAt: number
}

/** A novel with its new cover. `overQuota` says that the cloud has no room for the picture yet. */
type CommittedCover = ProjectRecord & { overQuota: boolean }

export interface MediaRequests {
  /** Null when the author cancelled the file dialog. */
  mediaStageUploadedImage: { input: { purpose: ImagePurpose }; result: StagedImage | null }
  mediaDiscardStagedImage: { input: { stagedToken: string }; result: { ok: true } }
  mediaCommitProjectCover: { input: { projectId: string; stagedToken: string }; result: CommittedCover }
  mediaCommitAssetCover: {
    input: { assetId: string; stagedToken: string }
    result: AssetDetail & { overQuota: boolean }
  }
  projectUpdateCover: { input: { id: string; coverUrl: string | null }; result: ProjectRecord }
  mediaUploadStatus: { input: void; result: { pending: number; failed: number } }
  mediaRetryUploads: { input: void; result: { retried: number } }
  assistantImageImport: { input: { name: string; bytes: Uint8Array }; result: AssistantImageReference }
}
