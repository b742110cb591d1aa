/*
 * Hands out addresses that carry a secret, and moves picture bytes through them. A signed-in
 * caller asks for `upload-url`, sends the bytes to the address it gets and then asks for
 * `confirm`; only after that does `download-url` give an address to read from. Both kinds of
 * address share one map from secret to permit, which lives in memory and ends with the process.
 * Files and their states are left to `Pictures`.
 */
import type { IncomingMessage } from 'node:http'
import { z } from 'zod'
import { type HttpAnswer, ownHost, readBytes } from '../http.ts'
import { newSecret } from '../identity/secrets.ts'
import { PICTURE_ADDRESS_MS, PICTURE_BYTES } from '../limits.ts'
import type { Pictures } from './pictures.ts'

interface PictureParts {
  pictures: Pictures
  accountOf: (accessToken: string) => string | undefined
  hasRoom: (accountId: string, bytes: number) => boolean
  now: () => number
}

/** What a secret address is good for. */
interface Permit {
  accountId: string
  key: string
  method: 'GET' | 'PUT'
  /**
   * In milliseconds of `now()`; at exactly this moment the permit has ended already.
   */
  endsAt: number
}

/**
 * `ext` and `contentHash` have the patterns that `Pictures` looks for in a key. If one were
 * loosened here alone, the key made from it would have no path there.
 */
const upload = z.object({
  ext: z.string().regex(/^[a-z0-9]{1,5}$/),
  size: z.number().int().positive().max(PICTURE_BYTES),
  contentHash: z.string().regex(/^[0-9a-f]{64}$/),
})
const named = z.object({ key: z.string() })

const json = (status: number, value: unknown): HttpAnswer => ({
  status,
  headers: { 'content-type': 'application/json' },
  body: JSON.stringify(value),
})
const refuse = (status: number, code: string) => json(status, { error: { code } })

/**
 * Pictures go to and from addresses that hold for one of them and a short time. Whoever has such an address needs no other
 * proof.
 */
export function pictureRoute({ pictures, accountOf, hasRoom, now }: PictureParts) {
  const permits = new Map<string, Permit>()
  const permit = (request: IncomingMessage, given: Omit<Permit, 'endsAt'>): string => {
    // Ended permits are swept out only when a new one is made, so `exchange` has to check the time
    // itself.
    for (const [secret, { endsAt }] of permits) if (endsAt <= now()) permits.delete(secret)
    const secret = newSecret()
    permits.set(secret, { ...given, endsAt: now() + PICTURE_ADDRESS_MS })
    return `http://${ownHost(request)}/images/at/${secret}`
  }

  async function exchange(request: IncomingMessage, secret: string): Promise<HttpAnswer> {
    const given = permits.get(secret)
    if (!given || given.endsAt <= now() || given.method !== request.method) return { status: 403 }
    const { accountId, key, method } = given
    if (method === 'GET') {
      // The picture may have been removed since the address was given, so its state is checked
      // again here.
      const body = pictures.read(accountId, key)
      return body
        ? { status: 200, headers: { 'content-length': String(body.length) }, body }
        : { status: 404 }
    }
    const bytes = await readBytes(request, PICTURE_BYTES)
    if (!bytes) return { status: 413 }
    // These bytes stay pending until `confirm` has compared their digest with the one in the key.
    pictures.store(accountId, key, bytes)
    return { status: 200 }
  }

  return async (request: IncomingMessage, path: string): Promise<HttpAnswer> => {
    // This comes before the token is looked at: a request with such an address needs no
    // authorization header and would otherwise end in 401.
    if (path.startsWith('at/')) return exchange(request, path.slice('at/'.length))
    const accountId = accountOf((request.headers.authorization ?? '').replace(/^Bearer /, ''))
    if (!accountId) return refuse(401, 'UNAUTHENTICATED')
    const asked = await readBytes(request, 4096)
    const input = asked && (JSON.parse(Buffer.from(asked).toString()) as unknown)
    if (path === 'upload-url') {
      const { data: wanted } = upload.safeParse(input)
      if (!wanted) return refuse(400, 'INVALID')
      const { ext, size, contentHash } = wanted
      const key = `images/${accountId}/${contentHash}.${ext}`
      const alreadyConfirmed = pictures.stateOf(accountId, key) === 'available'
      if (alreadyConfirmed) return json(200, { url: '', key, alreadyConfirmed })
      // Asked only after the check for a confirmed picture, so a full account can still refer to
      // one that it has.
      if (!hasRoom(accountId, size)) return refuse(403, 'CLOUD_STORAGE_BYTES')
      return json(200, { url: permit(request, { accountId, key, method: 'PUT' }), key, alreadyConfirmed })
    }
    const { key } = named.parse(input)
    if (!pictures.owns(accountId, key)) return refuse(403, 'NOT_OWNED')
    if (path === 'confirm') return pictures.confirm(accountId, key) ? json(200, {}) : refuse(409, 'NOT_WHOLE')
    if (path !== 'download-url') return { status: 404 }
    if (pictures.stateOf(accountId, key) !== 'available') return refuse(404, 'NOT_FOUND')
    return json(200, { url: permit(request, { accountId, key, method: 'GET' }) })
  }
}
