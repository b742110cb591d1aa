import { readFile } from 'node:fs/promises'
import type { IncomingMessage } from 'node:http'
import { join } from 'node:path'
import type { BookCoverMessage } from '../../proto/index.ts'
import type { HttpAnswer } from '../http.ts'

/** Before the names of all pictures, at the address of the HTTP API. */
export const COVERS_PATH = '/book-covers/'

const nameOf = ({ assetId, coverRevision }: BookCoverMessage) => `${assetId}-${coverRevision}-thumb.jpg`

/** A catalogue says which pictures there are; where they can be had changes with each start. */
export const withAddress = (cover: BookCoverMessage | undefined, origin: string) =>
  cover && { ...cover, thumbnailUrl: origin + COVERS_PATH + nameOf(cover) }

/** The pictures in `covers/` of a catalogue, named `<asset>-<revision>-thumb.jpg`. */
export const coversRoute =
  (catalogue: string | undefined) =>
  async (_request: IncomingMessage, name: string): Promise<HttpAnswer> => {
    if (!catalogue || !/^[\w-]+\.jpg$/.test(name)) return { status: 404 }
    const picture = await readFile(join(catalogue, 'covers', name)).catch(() => {})
    if (!picture) return { status: 404 }
    const headers = { 'content-type': 'image/jpeg', 'content-length': String(picture.length) }
    return { status: 200, headers, body: picture }
  }
