import { z } from 'zod'
import type { Release } from '../../shared/updates/index.ts'
import { isReleaseVersion } from '../../shared/versions.ts'

const publishedRelease = z.object({
  version: z.string(),
  releaseName: z.string().nullable().default(null),
  releaseDate: z.string().nullable().default(null),
  releaseNotes: z.string().nullable().default(null),
  /** What installs it. */
  file: z.object({
    /** May be relative to the feed. */
    url: z.string(),
    /** The digest in Base64. */
    sha512: z.string().regex(/^[A-Za-z\d+/]{86}==$/),
    size: z.int().positive(),
  }),
})

/** A release as the feed tells of it. */
export type PublishedRelease = Release & z.infer<typeof publishedRelease>

export const parseRelease = (value: unknown): PublishedRelease => publishedRelease.parse(value)

const FEED_TIMEOUT_MS = 30_000
const LOOPBACK = /^(?:127\.0\.0\.1|\[::1\]|localhost)$/

/** The address of the folder where everything is published; a plain one only on this computer. */
export function feedFolder(address: string): URL {
  const folder = new URL(address.endsWith('/') ? address : `${address}/`)
  if (folder.protocol !== 'https:' && !(folder.protocol === 'http:' && LOOPBACK.test(folder.hostname)))
    throw new Error('Updates come over https alone')
  return folder
}

/** Undefined when nothing has been published for this system. */
export async function fetchLatest(folder: URL): Promise<PublishedRelease | undefined> {
  const response = await fetch(new URL(`latest-${process.platform}.json`, folder), {
    cache: 'no-store',
    redirect: 'error',
    signal: AbortSignal.timeout(FEED_TIMEOUT_MS),
  })
  if (response.status === 404) return undefined
  if (!response.ok) throw new Error(`The feed answers ${response.status}`)
  const release = parseRelease(await response.json())
  return isReleaseVersion(release.version) ? release : undefined
}

/** Where the file lies, and what it is called here: nothing but a name, in no other folder. */
export function placeOf({ file }: PublishedRelease, folder: URL): { address: URL; name: string } {
  const address = new URL(file.url, folder)
  const name = decodeURIComponent(address.pathname.split('/').at(-1) ?? '')
  const isOurs = address.origin === folder.origin && !address.username && !address.password
  if (!isOurs || !/^\w[\w. -]*$/.test(name)) throw new Error('The feed names a file that is not its own')
  return { address, name }
}
