/** Seconds; the program renews an access token some minutes before its end. */
export const ACCESS_TOKEN_SECONDS = 60 * 60
/** Seconds without any refresh after which a device has to sign in again. */
export const SESSION_IDLE_SECONDS = 90 * 24 * 60 * 60
/** Milliseconds from opening the browser to the exchange of the code it brought back. */
export const BROWSER_FLOW_MS = 15 * 60 * 1000
/** Milliseconds in which the author, once confirmed, can decide to delete the account. */
export const REAUTH_RECEIPT_MS = 15 * 60 * 1000
export const STORAGE_LIMIT_BYTES = 5 * 1024 ** 3
export const FORM_BYTES = 16 * 1024
export const NAME_CHARACTERS = 80
export const EMAIL_CHARACTERS = 254
/** One row of a novel, and one chapter's text. */
export const ROW_BYTES = 1024 ** 2
export const SNAPSHOT_BYTES = 64 * 1024 ** 2
export const PICTURE_BYTES = 15 * 1024 ** 2
/** How long the address of a picture holds. */
export const PICTURE_ADDRESS_MS = 5 * 60 * 1000
/** What one answer holds, unless a single row or text is longer. */
export const PULL_BYTES = 3 * 1024 ** 2
