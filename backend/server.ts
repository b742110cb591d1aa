import { once } from 'node:events'
import { createServer, type Server } from 'node:http'
import { createServer as createHttp2Server, type Http2Server, type ServerHttp2Session } from 'node:http2'
import type { AddressInfo } from 'node:net'
import { ConnectError, type ConnectRouter, type Interceptor } from '@connectrpc/connect'
import { connectNodeAdapter } from '@connectrpc/connect-node'
import { hasLostAccounts, openDatabase } from './database.ts'
import { createHttpApi } from './http.ts'
import { BrowserFlows } from './identity/browser-flows.ts'
import { callerOf } from './identity/caller.ts'
import { newSecret } from './identity/secrets.ts'
import { serveIdentity } from './identity/service.ts'
import { Sessions } from './identity/sessions.ts'
import { Listings } from './marketplace/listings.ts'
import { serveMarketplace } from './marketplace/service.ts'
import { createModelGateway, type GatewayScript } from './models/gateway.ts'
import type { AskedRequest } from './models/scripted-model.ts'
import { Pictures } from './pictures/pictures.ts'
import { pictureRoute } from './pictures/routes.ts'
import { coversRoute, COVERS_PATH } from './rankings/covers.ts'
import { serveRankings } from './rankings/service.ts'
import { signInPageRoute } from './sign-in-page/routes.ts'
import { removeStoredFiles } from './storage.ts'
import { Copies } from './sync/copies.ts'
import { serveCloud } from './sync/services.ts'
import { CloudSwitches } from './sync/switches.ts'
import { updatesRoute } from './updates.ts'

export interface Backend {
  /** The environment in which the program reaches this backend. */
  addresses: Record<'LARKSPINDLE_API_URL' | 'LARKSPINDLE_GRPC_URL' | 'LARKSPINDLE_SYNC_GRPC_URL', string>
  /** What its models were asked. */
  askedRequests: readonly AskedRequest[]
  /** What may happen to a cloud, for tests. */
  cloud: CloudSwitches
  /** The skills that its accounts share; tests decide how a review of them ends. */
  listings: Listings
  close(): Promise<void>
}

/** A port at which somebody else listens already: whoever comes early waits there until the backend answers. */
export interface OpenPort {
  fd: number
  /** Before every path at this port. */
  prefix: string
}

interface BackendOptions {
  /** Where the accounts live; nothing else does. */
  folder: string
  accessTokenSeconds?: number
  /** Without one the backend offers no models. */
  models?: GatewayScript
  /** Holds what is published besides the release notes. */
  updates?: string
  /** Holds charts of books and their pictures (`rankings/`). */
  catalogue?: string
  /** For its three addresses, in the order of `Backend.addresses`; without them it opens its own. */
  ports?: readonly OpenPort[]
  now?: () => number
}

/**
 * The backend for a program that runs from its source. It listens on this machine alone, on free ports, and
 * keeps the contracts of `proto/` as any other backend would. A local account has no password, so the gRPC
 * addresses carry a secret: only the program they were handed to can begin a sign-in.
 */
export async function startBackend({
  folder,
  accessTokenSeconds,
  models,
  updates,
  catalogue,
  ports: [apiPort, grpcPort, syncGrpcPort] = [],
  now = Date.now,
}: BackendOptions): Promise<Backend> {
  const db = openDatabase(folder, now)
  const flows = new BrowserFlows(now)
  const sessions = new Sessions(db, now, accessTokenSeconds)
  const listings = new Listings(db, now)
  const copies = new Copies(folder)
  const pictures = new Pictures(folder)
  const cloud = new CloudSwitches(copies, pictures)
  const storedBytes = (accountId: string) => copies.storedBytes(accountId)
  const hasRoom = (accountId: string, bytes: number) =>
    storedBytes(accountId) + bytes <= cloud.storageLimitBytes
  const accountOf = (token: string) => sessions.accountOf(token)
  const pictureRoutes = pictureRoute({ pictures, accountOf, hasRoom, now })
  const gateway = models && createModelGateway(models, accountOf)

  const api = await listen(
    createServer(
      createHttpApi({
        '/sign-in/': signInPageRoute({
          db,
          flows,
          now,
          hasLostAccounts: () => hasLostAccounts(folder, now()),
        }),
        '/images/': async (request, path) =>
          cloud.isOut(`images/${path}`) ? { status: 503 } : pictureRoutes(request, path),
        '/updates/': updatesRoute(updates),
        [COVERS_PATH]: coversRoute(catalogue),
        ...(gateway && { '/v1/': (request, path) => gateway.route(request, path) }),
      }),
    ),
    apiPort,
  )
  const grpc = await serveGrpc((router) => {
    gateway?.serve(router)
    serveMarketplace(router, { listings, callerOf: (context) => callerOf(sessions, context) })
    serveRankings(router, {
      catalogue,
      coversOrigin: api.url,
      callerOf: (context) => callerOf(sessions, context),
    })
    serveIdentity(router, {
      db,
      storedBytes,
      sessions,
      flows,
      now,
      removeFiles: (accountId) => {
        copies.forget(accountId)
        removeStoredFiles(folder, accountId)
      },
      pageOf: ({ state }) => `${api.url}/sign-in/${state}`,
    })
  }, grpcPort)
  const syncGrpc = await serveGrpc(
    (router) =>
      serveCloud(router, {
        copies,
        pictures,
        callerOf: (context) => callerOf(sessions, context),
        storedBytes,
        storageLimitBytes: () => cloud.storageLimitBytes,
        hasRoom,
        now,
      }),
    syncGrpcPort,
    [cloud.interceptor],
  )

  return {
    addresses: {
      LARKSPINDLE_API_URL: api.url,
      LARKSPINDLE_GRPC_URL: grpc.url,
      LARKSPINDLE_SYNC_GRPC_URL: syncGrpc.url,
    },
    askedRequests: gateway?.requests ?? [],
    cloud,
    listings,
    async close() {
      await Promise.all([api.close(), grpc.close(), syncGrpc.close()])
      copies.close()
      db.close()
    },
  }
}

async function serveGrpc(
  routes: (router: ConnectRouter) => void,
  port?: OpenPort,
  interceptors: Interceptor[] = [],
): Promise<Listening> {
  const requestPathPrefix = port?.prefix ?? `/${newSecret()}`
  const server = createHttp2Server(
    connectNodeAdapter({ routes, requestPathPrefix, interceptors: [...interceptors, logFaults] }),
  )
  const connections = new Set<ServerHttp2Session>()
  server.on('session', (connection) => {
    connections.add(connection)
    connection.on('close', () => connections.delete(connection))
  })
  const listening = await listen(server, port)
  return {
    url: listening.url + requestPathPrefix,
    close() {
      for (const connection of connections) connection.destroy()
      return listening.close()
    },
  }
}

/** A refusal is an answer; anything else that a service throws is a fault of ours. */
const logFaults: Interceptor = (next) => async (request) => {
  try {
    return await next(request)
  } catch (error) {
    if (!(error instanceof ConnectError)) console.error(`[backend] ${request.method.name} failed`, error)
    throw error
  }
}

interface Listening {
  url: string
  close(): Promise<void>
}

async function listen(server: Server | Http2Server, open?: OpenPort): Promise<Listening> {
  server.listen(open ? { fd: open.fd } : { port: 0, host: '127.0.0.1' })
  await once(server, 'listening')
  const { port } = server.address() as AddressInfo
  return {
    url: `http://127.0.0.1:${port}`,
    async close() {
      server.close()
      if ('closeAllConnections' in server) server.closeAllConnections()
      await once(server, 'close')
    },
  }
}
