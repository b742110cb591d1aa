/*
 * Sets up the manager through which pages get download addresses for the signed-in account's
 * pictures, and has it taken down at shutdown. The manager follows changes of sign-in and makes a
 * lease for an identity; requests for addresses run through that lease.
 */
import { runtimeShutdownRegistry } from '../../runtime/index.ts'
import {
  AccountMediaSessionManager,
  accountServices,
  authService,
  setActiveAccountMediaSessionManager,
} from '../../shell/index.ts'
import { type IdentityAuth, IdentityLease } from '../session/lease.ts'
import { createPictureCalls } from './picture-calls.ts'

/** Lets pages have the account's pictures, whether or not its rows and texts are synced. */
export function installAccountMediaSession(auth: IdentityAuth): void {
  const service = authService()
  const manager = new AccountMediaSessionManager({
    getCurrentUserId: () => auth.getCurrentUserId(),
    onAuthStateChanged: (listener) => service.onAuthStateChanged(listener),
    createLease: (identity) => new IdentityLease({ ...identity, auth }),
    createTransport(lease) {
      // The address of the API is looked up at each request, the transport once for each lease.
      const ways = { apiUrl: () => accountServices().apiUrl(), transport: service.resolveTransports().sync }
      const calls = createPictureCalls(ways, lease.request)
      return { requestDownloadUrl: (key) => calls.findDownload(key) }
    },
  })
  setActiveAccountMediaSessionManager(manager)
  manager.initialize()
  runtimeShutdownRegistry.registerSession('account-media', () => {
    // Disposed of first, then no longer offered as the active one.
    manager.dispose()
    setActiveAccountMediaSessionManager(undefined)
  })
}
