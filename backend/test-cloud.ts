import { createHash } from 'node:crypto'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { createClient, type Transport } from '@connectrpc/connect'
import { createGrpcTransport } from '@connectrpc/connect-node'
import { IdentityService } from '../proto/index.ts'
import { type Backend, startBackend } from './server.ts'
import { signInInBrowser } from './test-browser.ts'

const VERIFIER = 'a verifier that only this program knows'

/** A local backend with one account, for tests of what its computers send each other. */
export class TestCloud {
  readonly #folder: string
  readonly backend: Backend
  userId = ''
  accessToken = ''

  private constructor(folder: string, backend: Backend) {
    this.#folder = folder
    this.backend = backend
  }

  /** `catalogue` is a folder with charts. */
  static async start({ catalogue }: { catalogue?: string } = {}): Promise<TestCloud> {
    const folder = mkdtempSync(join(tmpdir(), 'test-cloud-'))
    const cloud = new TestCloud(folder, await startBackend({ folder, catalogue }))
    await cloud.signIn()
    return cloud
  }

  /** From now on the tokens are those of this account, which is made when there is none. */
  async signIn(name = 'Lin'): Promise<void> {
    const baseUrl = this.backend.addresses.LARKSPINDLE_GRPC_URL
    const identity = createClient(IdentityService, createGrpcTransport({ baseUrl }))
    const codeChallenge = createHash('sha256').update(VERIFIER).digest('base64url')
    const { authUrl, state } = await identity.startDesktopGoogleLogin({
      redirectMode: 'custom-scheme',
      codeChallenge,
    })
    const code = new URL(await signInInBrowser(authUrl, name)).searchParams.get('code') ?? ''
    const { session } = await identity.exchangeDesktopLoginCode({ code, state, codeVerifier: VERIFIER })
    this.userId = session!.user!.id
    this.accessToken = session!.accessToken
  }

  /** The way to its services, for whoever is signed in now. */
  connect(baseUrl = this.backend.addresses.LARKSPINDLE_GRPC_URL): Transport {
    const authorization = `Bearer ${this.accessToken}`
    return createGrpcTransport({
      baseUrl,
      interceptors: [
        (next) => (request) => {
          request.header.set('authorization', authorization)
          return next(request)
        },
      ],
    })
  }

  async stop(): Promise<void> {
    await this.backend.close()
    rmSync(this.#folder, { recursive: true })
  }
}
