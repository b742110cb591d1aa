import { AppIpcError } from '../../ipc/index.ts'
import { canonicalizeProviderBaseUrl, createOutboundFetch } from '../../network/index.ts'
import type { ModelProviderCredential } from '../providers/repository.ts'
import { type RequestWatch, watchedFetch } from './request-watch.ts'

export interface ProviderRoute {
  baseUrl: string
  fetch: typeof fetch
}

/** The way of one call to its model. Each layer wraps the next one; the innermost opens the connection. */
export function createProviderRoute(
  { provider, apiKey }: ModelProviderCredential & { apiKey: string },
  watch: RequestWatch,
): ProviderRoute {
  if (provider.source !== 'local') throw new AppIpcError('NOT_FOUND', 'This model is not offered here.')
  const { baseUrl, origin, policy } = canonicalizeProviderBaseUrl(provider.baseUrl)
  return { baseUrl, fetch: watchedFetch(watch, apiKey, createOutboundFetch({ policy, boundOrigin: origin })) }
}
