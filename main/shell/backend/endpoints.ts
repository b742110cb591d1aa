interface BuildEndpoints {
  apiUrl?: string
  grpcUrl?: string
  syncGrpcUrl?: string
  /** Where book covers are served from. */
  coverStorageOrigin?: string
}

type Environment = Record<string, string | undefined>
type EndpointSource = 'runtime-env' | 'build-injected' | 'dev-default'

const DEVELOPMENT = {
  apiUrl: 'http://127.0.0.1:8080',
  grpcUrl: 'http://127.0.0.1:9090',
  syncGrpcUrl: 'http://127.0.0.1:9091',
}

const SOURCE_LABELS: Record<EndpointSource, string> = {
  'runtime-env': 'the environment',
  'build-injected': 'the build configuration',
  'dev-default': 'the development default',
}

/** The settings of the build that wrote them into this program. */
export function readBuildInjectedEndpoints(): BuildEndpoints {
  return {
    apiUrl: presentValue(import.meta.env.VITE_LARKSPINDLE_API_URL),
    grpcUrl: presentValue(import.meta.env.VITE_LARKSPINDLE_GRPC_URL),
    syncGrpcUrl: presentValue(import.meta.env.VITE_LARKSPINDLE_SYNC_GRPC_URL),
    coverStorageOrigin: presentValue(import.meta.env.VITE_LARKSPINDLE_COVER_STORAGE_ORIGIN),
  }
}

interface EndpointChoice {
  runtimeValue: string | undefined
  injectedValue: string | undefined
  devDefault: string
  isPackaged: boolean
  /** The names of the two settings, for whoever has to mend them. */
  runtimeVar: string
  buildVar: string
}

/**
 * A program run from source may be pointed elsewhere by its environment. A packaged one goes where its build
 * says, and only over https, because every call carries a bearer token.
 */
function resolveEndpoint(choice: EndpointChoice): string {
  const { devDefault, isPackaged } = choice
  const candidates: [EndpointSource, string | undefined][] = [
    ['runtime-env', isPackaged ? undefined : presentValue(choice.runtimeValue)],
    ['build-injected', presentValue(choice.injectedValue)],
  ]
  const [source, url = devDefault] = candidates.find(([, value]) => value) ?? (['dev-default'] as const)
  if (isPackaged && !url.startsWith('https://')) throw new BackendEndpointConfigError(choice, url, source)
  return url
}

class BackendEndpointConfigError extends Error {
  override name = 'BackendEndpointConfigError'
  readonly code = 'BACKEND_ENDPOINT_MISCONFIGURED'

  constructor({ runtimeVar, buildVar }: EndpointChoice, url: string, source: EndpointSource) {
    super(
      `${runtimeVar} must be an https:// endpoint in packaged builds; resolved "${url}" from ${SOURCE_LABELS[source]}. ` +
        `Rebuild with ${buildVar} set to the production https endpoint (inlined at build time). ` +
        `Packaged builds deliberately ignore ${runtimeVar}: a release must not depend on the environment it is ` +
        `launched from, because every backend call carries a bearer token.`,
    )
  }
}

export function resolveBackendBaseUrlFrom(
  env: Environment,
  injectedApiUrl: string | undefined,
  isPackaged: boolean,
): string {
  return resolveEndpoint({
    runtimeValue: env.LARKSPINDLE_API_URL,
    injectedValue: injectedApiUrl,
    devDefault: DEVELOPMENT.apiUrl,
    isPackaged,
    runtimeVar: 'LARKSPINDLE_API_URL',
    buildVar: 'VITE_LARKSPINDLE_API_URL',
  })
}

/** The one place from which pictures of books are taken: the backend itself, unless they are kept elsewhere. */
export const resolveCoverStorageOrigin = (
  env: Environment,
  { apiUrl, coverStorageOrigin }: Pick<BuildEndpoints, 'apiUrl' | 'coverStorageOrigin'>,
  isPackaged: boolean,
): string =>
  resolveEndpoint({
    runtimeValue: env.LARKSPINDLE_COVER_STORAGE_ORIGIN,
    injectedValue: coverStorageOrigin,
    devDefault: resolveBackendBaseUrlFrom(env, apiUrl, isPackaged),
    isPackaged,
    runtimeVar: 'LARKSPINDLE_COVER_STORAGE_ORIGIN',
    buildVar: 'VITE_LARKSPINDLE_COVER_STORAGE_ORIGIN',
  })

export function resolveGrpcUrls(
  env: Environment,
  isPackaged: boolean,
  injected: Pick<BuildEndpoints, 'grpcUrl' | 'syncGrpcUrl'> = {},
): { mainUrl: string; syncUrl: string } {
  return {
    mainUrl: resolveEndpoint({
      runtimeValue: env.LARKSPINDLE_GRPC_URL,
      injectedValue: injected.grpcUrl,
      devDefault: DEVELOPMENT.grpcUrl,
      isPackaged,
      runtimeVar: 'LARKSPINDLE_GRPC_URL',
      buildVar: 'VITE_LARKSPINDLE_GRPC_URL',
    }),
    syncUrl: resolveEndpoint({
      runtimeValue: env.LARKSPINDLE_SYNC_GRPC_URL,
      injectedValue: injected.syncGrpcUrl,
      devDefault: DEVELOPMENT.syncGrpcUrl,
      isPackaged,
      runtimeVar: 'LARKSPINDLE_SYNC_GRPC_URL',
      buildVar: 'VITE_LARKSPINDLE_SYNC_GRPC_URL',
    }),
  }
}

/** Blank counts as absent; a path is appended to every address, so none ends in a slash. */
function presentValue(value: string | undefined): string | undefined {
  return value?.trim().replace(/\/+$/, '') || undefined
}
