/** How pages address the account's pictures; the main process turns such an address into a file. */
export const MEDIA_SCHEME = 'quillvane-media'
/** The host of what lies in the account's object store. */
export const R2_HOST = 'r2'

const THUMBNAIL = 'thumbnail'

export function mediaUrl(host: string, ...path: string[]): string {
  return `${MEDIA_SCHEME}://${host}/${path.join('/')}`
}

/** The address of an object in the account's object store. The key is one component, slashes and all. */
export function objectUrl(storageKey: string): string {
  return mediaUrl(R2_HOST, encodeURIComponent(storageKey))
}

/** The signed-in author's own picture; `address` only tells one picture from the next. */
export function profilePictureUrl(address: string): string {
  return mediaUrl('profile', encodeURIComponent(address))
}

/** The small rendition of a cover or of an asset's picture, for places that draw it small. */
export function thumbnailUrl(url: string): string {
  return /^quillvane-media:\/\/(project|asset|r2)\//.test(url) ? `${url}?variant=${THUMBNAIL}` : url
}

/** The small rendition, when an address asks for one; null means the whole picture. */
export function parseThumbnailVariant(variant: string | null): typeof THUMBNAIL | null {
  return variant === THUMBNAIL ? variant : null
}
