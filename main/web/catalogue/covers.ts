/*
 * Turns book ids into local addresses of cover pictures, downloading those that aren't on this
 * computer. loadBookCovers looks at the stored reference and the file of a book, and asks the
 * service about books that are unknown, stale or without their file. It stores the references that
 * come back, then has the pictures downloaded, and goes round a second time for those that failed.
 * The limiter and the map of running downloads are shared by all callers, so two pages that want
 * the same picture cause one download. The account is checked again after waits, before anything
 * is written for it.
 */
import { access } from 'node:fs/promises'
import { Code, ConnectError } from '@connectrpc/connect'
import { z } from 'zod'
import type { BookCoverMessage } from '../../../proto/index.ts'
import { objectUrl } from '../../../shared/media/index.ts'
import type { BookCoverReference } from '../../../shared/research/index.ts'
import {
  accountRuntime,
  type LocalDatabase,
  warnErrorMetadata,
  writeDurableFile,
} from '../../runtime/index.ts'
import { accountServices, getLocalR2CachePath, isLoopbackHost, PUBLISHED_COVERS } from '../../shell/index.ts'
import { readBoundedBody } from '../pages/bounded-body.ts'
import { AcquisitionLimiter } from '../pages/limiter.ts'
import { storeCatalogue, storedCatalogue } from './cached.ts'
import { askCatalogue } from './client.ts'
import { mapCover } from './official-book.ts'

const DOWNLOAD_MS = 15_000
/**
 * 524,288 bytes. A longer body is refused rather than stored cut off, because a file that exists
 * counts as present from then on.
 */
const MAX_COVER_BYTES = 512 * 1024
/** How each of them begins. */
const JPEG = Buffer.from([0xff, 0xd8])
/**
 * Rounds, not repeats of one request: the second asks the service again, and so uses whatever
 * address it gives then.
 */
const ATTEMPTS = 2

type CoverRevision = Pick<BookCoverReference, 'assetId' | 'coverRevision'>

/**
 * Both values become part of a file name, so anything but a UUID and a whole number from 0 up
 * throws before a path is made.
 */
const revisionSchema = z.object({ assetId: z.uuid(), coverRevision: z.int().min(0) })

/** Where a picture lies on this computer once it is there, and how pages address it. */
export function coverLocation(cover: CoverRevision): { path: string; url: string } {
  const { assetId, coverRevision } = revisionSchema.parse(cover)
  // With the revision in the name, a changed picture gets a new file and a new address: revision 3
  // ends in "-3.jpg" and leaves "-2.jpg" alone.
  const key = `${PUBLISHED_COVERS}${assetId}-${coverRevision}.jpg`
  return { path: getLocalR2CachePath(key), url: objectUrl(key) }
}

/** The address for pages, if the picture is there. */
export async function localCover(cover: CoverRevision): Promise<string | null> {
  const { path, url } = coverLocation(cover)
  // Whatever the reason a file can't be reached, it counts as absent, which leads to a download
  // and not to an error.
  return access(path).then(
    () => url,
    () => null,
  )
}

/** A picture that isn't taken. The log tells them apart by their codes. */
const coverError = (code: string, message: string) => Object.assign(new Error(message), { code })

/** Pictures come from one place, and nothing else is asked for there. */
export function validateCoverDownloadURL(value: string, origin: string): URL {
  const url = new URL(value)
  const isSafe = url.protocol === 'https:' || (url.protocol === 'http:' && isLoopbackHost(url.hostname))
  const isPlain = !url.username && !url.password && !url.hash
  const isCover = url.pathname.includes('/book-covers/') && url.pathname.endsWith('-thumb.jpg')
  // The origin takes in scheme, host and port, so the right host on another port is refused too.
  if (!isSafe || !isPlain || !isCover || url.origin !== new URL(origin).origin)
    throw coverError('untrusted-address', 'Untrusted cover URL')
  return url
}

async function downloadCover(cover: BookCoverMessage): Promise<string> {
  const revision = { assetId: cover.assetId, coverRevision: Number(cover.coverRevision) }
  // A stale reference whose revision hasn't changed ends here, without a download.
  const present = await localCover(revision)
  if (present) return present
  const address = validateCoverDownloadURL(cover.thumbnailUrl, accountServices().coverStorageOrigin())
  // One time limit for the whole download: the same signal goes to the request and to the reading
  // of the body.
  const signal = AbortSignal.timeout(DOWNLOAD_MS)
  // A redirect could lead away from the origin that was just checked, so it fails the request.
  const response = await fetch(address, { redirect: 'error', signal })
  if (!response.ok || !response.headers.get('content-type')?.startsWith('image/jpeg')) {
    await response.body?.cancel()
    throw coverError('unavailable', 'Cover unavailable')
  }
  const { bytes, truncated } = await readBoundedBody(response, MAX_COVER_BYTES, signal)
  if (truncated) throw coverError('too-large', 'Cover too large')
  // The content type is just what the server says, so the first two bytes are compared as well. An
  // empty body gives an empty slice and fails here.
  if (!JPEG.equals(bytes.subarray(0, JPEG.length))) throw coverError('no-picture', 'Invalid cover image')
  accountRuntime.assertCurrent()
  const { path, url } = coverLocation(revision)
  await writeDurableFile(path, bytes)
  return url
}

/** At once, for all pages together. */
const downloads = new AcquisitionLimiter({ global: 4, perHost: 4, intervalMs: 0 })
const underway = new Map<string, Promise<string>>()

/** The address for pages, once the picture is there. Whoever wants the same one at the same time waits for one download. */
function cacheCover(cover: BookCoverMessage): Promise<string> {
  // The generation keeps a caller from being handed a download that began under an earlier one.
  const name = `${accountRuntime.generation}:${cover.assetId}:${cover.coverRevision}`
  const known = underway.get(name)
  if (known) return known
  // The place in the limiter is given back on success and on failure. Nothing is awaited between
  // the lookup above and the entry below, so two callers can't both miss each other, and the
  // removal can't run before the entry is made.
  const download = downloads
    .acquire('', new AbortController().signal)
    .then((leave) => downloadCover(cover).finally(leave))
    .finally(() => underway.delete(name))
  underway.set(name, download)
  return download
}

/** With these the service is out of reach, or in trouble itself: what is on this computer has to do. */
const OUT_OF_REACH = [Code.Unavailable, Code.DeadlineExceeded, Code.Internal]

const coverKey = (bookId: string) => `cover.${bookId}`

/** From books to the addresses of their pictures; null for one without. One whose picture can't be had is missing. */
export async function loadBookCovers(
  database: LocalDatabase,
  bookIds: readonly string[],
): Promise<Record<string, string | null>> {
  const covers: Record<string, string | null> = {}
  const present = new Map<string, string>()
  let missing: string[] = []
  let failure: unknown
  for (const bookId of new Set(bookIds)) {
    const known = database.read((connection) =>
      storedCatalogue<BookCoverReference | null>(connection, coverKey(bookId)),
    )
    const url = known?.value ? await localCover(known.value) : null
    // Noted even when the reference is stale, as the fallback for when the service is out of
    // reach.
    if (url) present.set(bookId, url)
    // Settled without the service: a fresh reference with its file, or a fresh note that there is
    // no picture. A fresh reference whose file is gone is asked for again.
    if (known?.isFresh && (url || !known.value)) covers[bookId] = url
    else missing.push(bookId)
  }

  for (let attempt = 0; attempt < ATTEMPTS && missing.length > 0; attempt++) {
    const wanted = missing
    let found: Map<string, BookCoverMessage | undefined>
    try {
      found = await getRemoteCovers(wanted)
    } catch (error) {
      accountRuntime.assertCurrent()
      if (!(error instanceof ConnectError) || !OUT_OF_REACH.includes(error.code)) throw error
      // Books without a file stay out of the answer, since null would say that they have no
      // picture.
      for (const bookId of wanted) if (present.has(bookId)) covers[bookId] = present.get(bookId)!
      warnErrorMetadata('[web] Pictures of books are shown as far as they are here', error)
      return covers
    }
    accountRuntime.assertCurrent()
    // A book that the service doesn't mention is stored as null, and so is remembered as one
    // without a picture.
    await database.writeTransaction((connection) => {
      accountRuntime.assertCurrent()
      for (const bookId of wanted) storeCatalogue(connection, coverKey(bookId), mapCover(found.get(bookId)))
    }, 'streamed')
    // Filled anew by the downloads that fail: if 2 of 10 do, the next round asks for those 2.
    missing = []
    await Promise.all(
      wanted.map(async (bookId) => {
        const cover = found.get(bookId)
        try {
          covers[bookId] = cover ? await cacheCover(cover) : null
        } catch (error) {
          // If this throws, the whole call fails, and the picture isn't counted as missing.
          accountRuntime.assertCurrent()
          failure = error
          missing.push(bookId)
        }
      }),
    )
  }
  if (missing.length > 0)
    warnErrorMetadata('[web] Pictures of books are missing', failure, { numbers: { books: missing.length } })
  return covers
}

async function getRemoteCovers(bookIds: string[]): Promise<Map<string, BookCoverMessage | undefined>> {
  const { bookCovers } = await askCatalogue((catalogue, options) =>
    catalogue.getBookCovers({ bookIds }, options),
  )
  return new Map(bookCovers.map(({ bookId, cover }) => [bookId, cover]))
}
