import { Code, ConnectError, type Interceptor, type Transport } from '@connectrpc/connect'
import { createGrpcTransport } from '@connectrpc/connect-node'
import { IdentityService } from '../../../proto/index.ts'
import type { AccountRuntimeBoundary } from '../../runtime/index.ts'

export interface BackendTransports {
  main: Transport
  /** Carries the cloud sync services. */
  sync: Transport
}

interface TransportParts {
  boundary: Pick<AccountRuntimeBoundary, 'assertAccessible'>
  /** The signed-in user's token at this moment. */
  getAccessToken: () => string | null
  /** May throw; the next call then asks again. */
  resolveUrls: () => { mainUrl: string; syncUrl: string }
}

/** Answers the one pair of transports, built on the first call. */
export function createTransports({ resolveUrls, ...bearer }: TransportParts): () => BackendTransports {
  let transports: BackendTransports | undefined
  return () => {
    if (transports) return transports
    const { mainUrl, syncUrl } = resolveUrls()
    const interceptors = [authInterceptor(bearer)]
    transports = {
      main: createGrpcTransport({ baseUrl: mainUrl, interceptors }),
      sync: createGrpcTransport({ baseUrl: syncUrl, interceptors }),
    }
    return transports
  }
}

/** The calls that begin, renew or end a session: they run without an account and bring their own proof. */
const SESSION_METHODS: readonly string[] = [
  'Logout',
  'RefreshSession',
  'StartDesktopGoogleLogin',
  'StartDesktopAppleLogin',
  'ExchangeDesktopLoginCode',
]

/** False for a session method; for any other it throws unless the account may be worked for. */
function admitAccountRpc(
  boundary: TransportParts['boundary'],
  serviceName: string,
  methodName: string,
): boolean {
  if (serviceName === IdentityService.typeName && SESSION_METHODS.includes(methodName)) return false
  boundary.assertAccessible()
  return true
}

/**
 * Gives a call the signed-in user's token and holds it to that account: an answer that arrives after the
 * account has changed belongs to nobody any more.
 */
export function authInterceptor({
  boundary,
  getAccessToken,
}: Omit<TransportParts, 'resolveUrls'>): Interceptor {
  return (next) => async (request) => {
    const isForAccount = refusingLocally(() =>
      admitAccountRpc(boundary, request.service.typeName, request.method.name),
    )
    if (!isForAccount) return next(request)
    const token = getAccessToken()
    if (token && !request.header.has('Authorization')) request.header.set('Authorization', `Bearer ${token}`)
    const response = await next(request)
    refusingLocally(() => boundary.assertAccessible())
    return response
  }
}

/** The transport would turn any other error into an unknown failure of the backend. */
function refusingLocally<T>(check: () => T): T {
  try {
    return check()
  } catch (error) {
    throw new ConnectError('UNAUTHENTICATED', Code.Unauthenticated, undefined, undefined, error)
  }
}

/** Whether the backend refused the token. Our own refusals carry their cause: no new token would help them. */
export function isUnauthenticated(error: unknown): boolean {
  return error instanceof ConnectError && error.code === Code.Unauthenticated && error.cause === undefined
}
