import { type CallOptions, type Client, createClient } from '@connectrpc/connect'
import { RankingsService } from '../../../proto/index.ts'
import { authService } from '../../shell/index.ts'

const CALL_MS = 15_000

/** Asks for what the program's service has published, on behalf of whoever is signed in. */
export function askCatalogue<T>(
  call: (catalogue: Client<typeof RankingsService>, options: CallOptions) => Promise<T>,
): Promise<T> {
  const auth = authService()
  const catalogue = createClient(RankingsService, auth.resolveTransports().main)
  return auth.callProtected(() => call(catalogue, { timeoutMs: CALL_MS }))
}
