export const PICTURE_INTERVAL_MS = 60_000
/** In one stretch of work. */
export const UPLOADS = 20
export const DELETIONS = 20
export const INSPECTED_PICTURES = 200
