// The ways to the backend: where it is, and how a call gets there for the signed-in account.
export { makeWithAuthRetry } from './auth-retry.ts'
export {
  readBuildInjectedEndpoints,
  resolveBackendBaseUrlFrom,
  resolveCoverStorageOrigin,
  resolveGrpcUrls,
} from './endpoints.ts'
export { type Plain, plainifyProto } from './plain-message.ts'
export { type BackendTransports, createTransports, isUnauthenticated } from './transports.ts'
