// Milliseconds.
/** A protected call renews a token that ends this soon before it is sent. */
export const PROACTIVE_REFRESH_SKEW_MS = 60_000
/** In the background a token is renewed this long before its end. */
export const REFRESH_LEAD_MS = 5 * 60_000
export const CHECK_INTERVAL_MS = 60_000
/** How long the author may take in the browser. */
export const LOGIN_TIMEOUT_MS = 10 * 60_000
export const IDENTITY_CALL_MS = 15_000
