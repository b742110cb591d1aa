// The account's pictures on this device: what messages and covers refer to, and how pages get to see it.
export { assistantImages, collectAssistantImages } from './assistant-images.ts'
export {
  commitStagedAssetCover,
  commitStagedProjectCover,
  type MediaObjectKey,
  type MediaUpload,
  type PreparedCover,
  prepareImportedCoverToR2,
  removeOwnedMedia,
} from './covers/covers.ts'
export { registerAssistantImageHandlers } from './handlers.ts'
export { ALLOWED_IMAGE_EXTENSIONS, imageTypeOf } from './media-paths.ts'
export { answerMediaRequest } from './media-scheme.ts'
export { AccountMediaSessionManager, setActiveAccountMediaSessionManager } from './covers/media-session.ts'
export { getLocalR2CachePath, parseR2PointerKey, PUBLISHED_COVERS } from './covers/object-cache.ts'
export {
  discardStagedImage,
  stagedFileSize,
  stageUploadedImage,
  sweepStaleStagedMedia,
} from './covers/staged-images.ts'
export { isThumbnailFilename } from './covers/thumbnails.ts'
