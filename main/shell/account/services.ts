import type { DesktopHost } from '../../../desktop/index.ts'
import {
  type AccountRuntimeBoundary,
  authorLanguage,
  type Env,
  logMetadata,
  systemEnv,
} from '../../runtime/index.ts'
import {
  readBuildInjectedEndpoints,
  resolveBackendBaseUrlFrom,
  resolveCoverStorageOrigin,
  resolveGrpcUrls,
} from '../backend/index.ts'
import { AccountDeletion } from './account-deletion.ts'
import { AuthService } from './auth-service.ts'
import { BrowserSignIn } from './browser-sign-in.ts'
import { initDesktopAuthDeepLinks } from './deep-links.ts'

export interface AccountServices {
  auth: AuthService
  browser: BrowserSignIn
  deletion: AccountDeletion
  /** Where the backend's HTTP API is; throws when the build doesn't say it. */
  apiUrl(): string
  /** Where pictures of published books are; throws likewise. */
  coverStorageOrigin(): string
  /** Makes the system bring the browser's answers here, and to no other copy of the program. */
  takeLinks(): Promise<boolean>
}

interface AccountOptions {
  host: Pick<DesktopHost, 'locale' | 'secrets' | 'openOutside' | 'registerLinkScheme' | 'windows'>
  authFilePath: string
  isPackaged: boolean
  /** Then the system knows our links from the package. */
  isStorePackage?: boolean
  /** Where a program run from source finds its backend. */
  environment?: Record<string, string | undefined>
  boundary?: Pick<AccountRuntimeBoundary, 'assertAccessible'>
  env?: Env
}

export function createAccountServices(options: AccountOptions): AccountServices {
  const { host, authFilePath, isPackaged, isStorePackage = false } = options
  const { environment = process.env, boundary, env = systemEnv } = options
  const takeLinks = () => initDesktopAuthDeepLinks(host, isStorePackage)
  const auth = new AuthService({
    secrets: host.secrets,
    authFilePath,
    resolveGrpcUrls: () => resolveGrpcUrls(environment, isPackaged, readBuildInjectedEndpoints()),
    boundary,
    env,
  })
  const desktop = {
    takeLinks,
    openOutside: (url: string) => host.openOutside(url),
    comeForward: () => void host.windows[0]?.bringToFront(),
    language: () => authorLanguage(host.locale),
  }
  const browser = new BrowserSignIn(auth, desktop, env)
  const apiUrl = () => resolveBackendBaseUrlFrom(environment, readBuildInjectedEndpoints().apiUrl, isPackaged)
  const coverStorageOrigin = () =>
    resolveCoverStorageOrigin(environment, readBuildInjectedEndpoints(), isPackaged)
  const deletion = new AccountDeletion(auth, browser, env)
  return { auth, browser, deletion, apiUrl, coverStorageOrigin, takeLinks }
}

let current: AccountServices | undefined

/** The sign-in of this process; start-up opens it once, before anything asks who is signed in. */
export function openAccountServices(options: AccountOptions): AccountServices {
  if (current) throw new Error('The account services are open already')
  current = createAccountServices(options)
  return current
}

export function accountServices(): AccountServices {
  if (!current) throw new Error('The account services are not open yet')
  return current
}

/** Who is signed in, and the way to the backend in their name. */
export function authService(): AuthService {
  return accountServices().auth
}

/** What one account began in the browser or confirmed there is never finished by the next. */
export function installAuthSessionGuards({ auth, browser, deletion }: AccountServices): () => void {
  return auth.onSessionEvent((event) => {
    if (event.kind === 'evicted') logMetadata('[auth] Signed out', { ids: { reason: event.reason } })
    if (event.kind !== 'auth_state_changed') return
    deletion.forgetReauthReceipt()
    if (browser.pendingMode !== 'login') browser.cancelDesktopOAuthFlow()
  })
}
