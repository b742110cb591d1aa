// Who is signed in: the stored session, the sign-in through the browser, the account's end.
export { takeSecondStart } from './deep-links.ts'
export { startGatewayModelSyncLifecycle } from './gateway-models.ts'
export { registerAccountDeletionHandlers, registerAuthHandlers } from './handlers.ts'
export { isLoopbackHost } from './identity.ts'
export {
  type AccountServices,
  accountServices,
  authService,
  installAuthSessionGuards,
  openAccountServices,
} from './services.ts'
export type { AuthService } from './auth-service.ts'
export { getAuthoritativeUsage, setAuthoritativeUsage } from './storage-usage.ts'
export { TokenRefreshScheduler } from './token-refresh.ts'
