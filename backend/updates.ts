import { readFile } from 'node:fs/promises'
import type { IncomingMessage } from 'node:http'
import { join } from 'node:path'
import notes from '../resources/release-notes.json' with { type: 'json' }
import type { HttpAnswer } from './http.ts'

/**
 * What is published: the notes on every version and, to try how a program updates itself, whatever lies in `folder`, which
 * may hold other notes, too.
 */
export const updatesRoute =
  (folder: string | undefined) =>
  async (_request: IncomingMessage, path: string): Promise<HttpAnswer> => {
    const name = decodeURIComponent(path)
    const file =
      folder && /^\w[\w. -]*$/.test(name) ? await readFile(join(folder, name)).catch(() => {}) : undefined
    if (file) return { status: 200, headers: { 'content-length': String(file.length) }, body: file }
    return name === 'release-notes.json' ? { status: 200, body: JSON.stringify(notes) } : { status: 404 }
  }
