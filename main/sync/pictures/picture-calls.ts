/*
 * Wraps the cloud's picture store in four calls: upload, findDownload, inspect and remove. Upload
 * and download addresses come from plain HTTP endpoints, states and deletions from the SyncService
 * client, and all of them run through the given request function, which supplies headers, signal
 * and time limit. HTTP failures are turned into ConnectError or SyncRunError in reach, so that
 * callers can classify both ways alike.
 */
import { Code, ConnectError, createClient, type Transport } from '@connectrpc/connect'
import { z } from 'zod'
import { SyncService } from '../../../proto/index.ts'
import { isLineBroken, SyncRunError } from '../runs/failures.ts'
import type { CloudRequest } from '../session/lease.ts'
import { SYNC_SNAPSHOT_TIMEOUT_MS } from '../session/limits.ts'

const STATES = ['available', 'missing', 'pending', 'deleting', 'unknown'] as const
export type PictureState = (typeof STATES)[number]

/**
 * An empty url passes here; when alreadyConfirmed is set, upload does not use it.
 */
const place = z.object({ url: z.string(), key: z.string().min(1), alreadyConfirmed: z.boolean() })
const address = z.object({ url: z.url() })
const refusal = z.object({ error: z.object({ code: z.string() }) })

export type PictureCalls = ReturnType<typeof createPictureCalls>

interface PictureWays {
  apiUrl: () => string
  transport: Transport
}

/** The store of an account's pictures, in our own terms. What is refused fails like every other call of the cloud. */
export function createPictureCalls({ apiUrl, transport }: PictureWays, request: CloudRequest) {
  const client = createClient(SyncService, transport)
  const ask = <T>(path: string, input: object, answer: z.ZodType<T>): Promise<T> =>
    request(async ({ headers, signal, timeoutMs }) => {
      const response = await reach(`${apiUrl()}/images/${path}`, {
        method: 'POST',
        headers: { ...(headers as Record<string, string>), 'content-type': 'application/json' },
        body: JSON.stringify(input),
        signal: withTimeout(signal, timeoutMs),
      })
      // An answer of another shape throws here instead of reaching the caller half read.
      return answer.parse(await response.json())
    })
  return {
    /** Brings a picture there, unless it is there already. */
    async upload(bytes: Uint8Array, about: { ext: string; contentHash: string; contentType: string }) {
      const { ext, contentHash, contentType } = about
      // The size is that of the bytes in hand, not the one noted in the queue. The key to confirm
      // is the one that the cloud answers with.
      const { url, key, alreadyConfirmed } = await ask(
        'upload-url',
        { ext, contentHash, size: bytes.length },
        place,
      )
      // The first question stays outside: if the line breaks there, the error passes unchanged and
      // goThrough stops for all pictures. From here on a broken line becomes an unknown failure,
      // which counts against this picture alone.
      try {
        if (!alreadyConfirmed)
          await request(
            ({ signal, timeoutMs }) =>
              reach(url, {
                method: 'PUT',
                headers: { 'content-type': contentType },
                body: Buffer.from(bytes),
                signal: withTimeout(signal, timeoutMs),
              }),
            SYNC_SNAPSHOT_TIMEOUT_MS,
          )
        await ask('confirm', { key }, z.unknown())
      } catch (error) {
        // The cloud has just answered. What breaks off here each time does so for this picture, and must not hold up the others.
        throw isLineBroken(error) ? new SyncRunError('unknown', { cause: error }) : error
      }
    },
    /** An address that serves the picture for a short time. */
    async findDownload(key: string) {
      const { url } = await ask('download-url', { key }, address)
      return url
    },
    async inspect(keys: readonly string[]): Promise<Map<string, PictureState>> {
      const { objects } = await request((options) =>
        client.inspectMediaReplica({ storageKeys: [...keys] }, options),
      )
      // A state that is not in STATES becomes unknown, so it is never taken for missing or
      // deleting.
      return new Map(
        objects.map(({ storageKey, state }) => [
          storageKey,
          STATES.find((known) => known === state) ?? 'unknown',
        ]),
      )
    },
    /** Answers whether it is gone; otherwise it still takes a while. */
    async remove(deviceId: string, storageKey: string): Promise<boolean> {
      const { complete } = await request((options) =>
        client.deleteMediaObject({ deviceId, storageKey }, options),
      )
      return complete
    },
  }
}

/**
 * Whichever signal fires first ends the call. Without timeoutMs the limit is 0, which aborts
 * almost at once, so a caller has to pass one.
 */
const withTimeout = (signal: AbortSignal | undefined, timeoutMs = 0) =>
  AbortSignal.any([AbortSignal.timeout(timeoutMs), ...(signal ? [signal] : [])])

/**
 * Gives HTTP statuses the codes that the other calls of the cloud fail with. One that is not
 * listed, such as 500, becomes Unknown.
 */
const CODES: Record<number, Code> = {
  401: Code.Unauthenticated,
  403: Code.PermissionDenied,
  404: Code.NotFound,
  409: Code.FailedPrecondition,
  413: Code.InvalidArgument,
  502: Code.Unavailable,
  503: Code.Unavailable,
  504: Code.Unavailable,
}

async function reach(url: string, init: RequestInit): Promise<Response> {
  // fetch rejects only if no answer came. AbortSignal.timeout ends it with a TimeoutError, which
  // sets a slow store apart from one that cannot be reached.
  const response = await fetch(url, init).catch((error: unknown) => {
    const isLate = error instanceof Error && error.name === 'TimeoutError'
    throw new ConnectError(
      'The pictures are out of reach.',
      isLate ? Code.DeadlineExceeded : Code.Unavailable,
    )
  })
  if (response.ok) return response
  // A body that is not JSON becomes undefined and fails the parse, so the status alone decides. A
  // full storage is recognised by its code first, whatever the status.
  const { data } = refusal.safeParse(await response.json().catch(() => undefined))
  if (data?.error.code === 'CLOUD_STORAGE_BYTES') throw new SyncRunError('storage-limit')
  throw new ConnectError(
    `The store of pictures answers ${response.status}.`,
    CODES[response.status] ?? Code.Unknown,
  )
}
