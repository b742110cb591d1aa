// Requests to servers that are not ours: which addresses they may reach, and the way there.
export {
  assertPublicHttpUrl,
  createGuardedLookup,
  isPublicAddress,
  PUBLIC_URL_MAX_CHARS,
  WebAccessPolicyError,
} from './address-policy.ts'
export { watchNetwork } from './own-address.ts'
export { createOutboundFetch, setAccountRequestAdmission } from './outbound-fetch.ts'
export { canonicalizeProviderBaseUrl, OutboundUrlError, tryProviderBaseUrlOrigin } from './outbound-url.ts'
