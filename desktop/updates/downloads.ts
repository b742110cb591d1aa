/*
 * Downloads a release into a folder of its own, checks it against the published size and digest,
 * and finds it again in a later run. The record is written last, so it appears only after the file
 * has passed the check; any failure on the way empties the folder. Reading back hashes the file
 * anew instead of relying on the record alone. Since each download clears the folder first, two
 * must not share one at the same time.
 */
import { createHash } from 'node:crypto'
import { createReadStream } from 'node:fs'
import { mkdir, open, readFile, rename, rm, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { pipeline } from 'node:stream/promises'
import { type PublishedRelease, parseRelease, placeOf } from './feed.ts'

/** Says which release lies in the folder, for the next start. */
const RECORD = 'download.json'

/** Resolves when the file is here. Nothing else stays in the folder. */
export async function downloadRelease(
  release: PublishedRelease,
  { feed, folder }: { feed: URL; folder: string },
  onProgress: (percent: number) => void,
): Promise<void> {
  // Comes before the clearing, so a release with a refused address throws while the earlier
  // download is still there.
  const { address, name } = placeOf(release, feed)
  await clearDownloads(folder)
  await mkdir(folder, { recursive: true, mode: 0o700 })
  const path = join(folder, name)
  try {
    // The origin was checked for this address only; a redirect could lead to another.
    const response = await fetch(address, { redirect: 'error' })
    if (!response.ok || !response.body) throw new Error(`The file of the update: ${response.status}`)
    await store(response.body, release, path, onProgress)
    const record = join(folder, RECORD)
    await writeFile(`${record}.tmp`, JSON.stringify(release), { mode: 0o600 })
    // Renaming puts the record in place whole, so a crash while writing leaves only the temporary
    // file.
    await rename(`${record}.tmp`, record)
  } catch (error) {
    await clearDownloads(folder)
    throw error
  }
}

async function store(
  body: AsyncIterable<Uint8Array>,
  { file: { sha512, size } }: PublishedRelease,
  path: string,
  onProgress: (percent: number) => void,
): Promise<void> {
  const hash = createHash('sha512')
  let bytes = 0
  // `wx` refuses a file that already exists, and the mode lets the owner execute it.
  const output = await open(path, 'wx', 0o700)
  try {
    for await (const piece of body) {
      bytes += piece.length
      // Stops before the excess is written. With a size of 100 and pieces of 60, the second makes
      // 120: it is dropped, and the comparison below fails.
      if (bytes > size) break
      hash.update(piece)
      // On an open handle this writes on from the current position, so the pieces follow one
      // another.
      await output.writeFile(piece)
      onProgress(Math.floor((bytes / size) * 100))
    }
    await output.sync()
  } finally {
    await output.close()
  }
  if (bytes !== size || hash.digest('base64') !== sha512)
    throw new Error('The file of the update is not the one that was published')
}

/** A release that an earlier run has downloaded, when its file is still what was published. */
export async function readDownload(
  feed: URL,
  folder: string,
): Promise<{ release: PublishedRelease; path: string } | undefined> {
  try {
    const release = parseRelease(JSON.parse(await readFile(join(folder, RECORD), 'utf8')))
    const path = join(folder, placeOf(release, feed).name)
    const hash = createHash('sha512')
    await pipeline(createReadStream(path), hash)
    return hash.digest('base64') === release.file.sha512 ? { release, path } : undefined
  } catch {
    // A missing or damaged record, a refused name and a missing file all count as no download.
    return undefined
  }
}

export const clearDownloads = (folder: string): Promise<void> => rm(folder, { recursive: true, force: true })
