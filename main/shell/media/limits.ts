import { MAX_ASSISTANT_IMAGE_SIDE } from '../../../shared/media/index.ts'

const MB = 1024 * 1024
const HOUR_MS = 60 * 60 * 1000

/** The largest picture that may become a cover, and with it the largest object in the store. */
export const MAX_IMAGE_BYTES = 15 * MB
export const MAX_R2_CACHE_BYTES = MAX_IMAGE_BYTES
export const R2_FETCH_TIMEOUT_MS = 30_000

/** Width times height of a picture for a message, before it is made smaller. */
export const MAX_ASSISTANT_INPUT_PIXELS = 20_000_000
export const ASSISTANT_IMAGE_BOX = { width: MAX_ASSISTANT_IMAGE_SIDE, height: MAX_ASSISTANT_IMAGE_SIDE }
/**
 * A cover is kept as picked, so it may come straight from a camera or a phone. One with more pixels would get
 * no thumbnail, and every page that shows it would have to hold all of them.
 */
export const MAX_COVER_PIXELS = 200_000_000
/** The shorter side of a thumbnail: covers are drawn cropped to fill their box. */
export const THUMBNAIL_SIDE = 256

export const MAX_SIDECAR_BYTES = 4096
/** How long a picture that nothing refers to is kept. */
export const UNREFERENCED_IMAGE_MS = 24 * HOUR_MS
export const STAGED_IMAGE_MS = 24 * HOUR_MS

/** How long the thread that decodes pictures waits for another one. */
export const PICTURE_THREAD_IDLE_MS = 30_000

export const PROFILE_PICTURE_BYTES = 2 * 1024 * 1024
export const PROFILE_PICTURE_FETCH_MS = 10_000
