// Requests to servers that are not ours: which addresses they may reach, and the way there.
export {
  assertPublicHttpUrl,
  createGuardedLookup,
  isPublicAddress,
  type LookupAll,
  PUBLIC_URL_MAX_CHARS,
  WebAccessPolicyError,
} from './address-policy.ts'
export {
  closePublicFetch,
  createGuardedFetch,
  fetchPublicUrl,
  findPolicyError,
  type GuardedFetch,
  renewPublicFetch,
  untilAborted,
} from './guarded-fetch.ts'
export type { WebRefusal } from './web-refusals.ts'
export { SourceAcquisitionError, type WebFetchCode, WebFetchError } from './web-errors.ts'
export { watchNetwork } from './own-address.ts'
export { createOutboundFetch, setAccountRequestAdmission } from './outbound-fetch.ts'
export { canonicalizeProviderBaseUrl, OutboundUrlError, tryProviderBaseUrlOrigin } from './outbound-url.ts'
