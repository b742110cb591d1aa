import { webcrypto } from 'node:crypto'
import { rmSync, statSync } from 'node:fs'
import { readFile, stat, utimes } from 'node:fs/promises'
import { join } from 'node:path'
import { setImmediate } from 'node:timers/promises'
import {
  type AssistantImageReference,
  assistantImageUrl,
  isAssistantImageId,
  MAX_ASSISTANT_IMAGE_BYTES,
  MAX_IMAGE_NAME_LENGTH,
  parseAssistantImages,
} from '../../../shared/media/index.ts'
import { AppIpcError } from '../../ipc/index.ts'
import {
  accountRuntime,
  type Connection,
  listFolder,
  type LocalDatabase,
  type LocalDataPaths,
  localDataPaths,
  systemEnv,
  writeDurableFile,
} from '../../runtime/index.ts'
import { MAX_SIDECAR_BYTES, UNREFERENCED_IMAGE_MS } from './limits.ts'
import { normalizeAssistantImage } from './normalize-image.ts'
import { renderPicture } from './picture-thread.ts'

const invalidReference = () => new AppIpcError('VALIDATION_FAILED', 'IMAGE_REFERENCE_INVALID')

/** Off the main loop, which a picture of several megabytes would hold up. */
export async function sha256(bytes: Uint8Array): Promise<string> {
  return Buffer.from(await webcrypto.subtle.digest('SHA-256', bytes)).toString('hex')
}

/**
 * The pictures that one account's messages refer to, each stored once under the digest of its bytes with a
 * small description beside it. `assertCurrent` throws as soon as the account has left; it is asked between
 * all steps, so nothing is written or deleted on behalf of the next one.
 */
export class AssistantImageRepository {
  readonly root: string
  readonly #assertCurrent: () => void

  constructor(root: string, assertCurrent: () => void) {
    this.root = root
    this.#assertCurrent = assertCurrent
  }

  path(id: string, extension: 'webp' | 'json' = 'webp'): string {
    if (!isAssistantImageId(id)) throw invalidReference()
    return join(this.root, `${id}.${extension}`)
  }

  /** The same picture always gets the same id, and is safe from a collection for another day. */
  async import(name: string, original: Uint8Array): Promise<AssistantImageReference> {
    const { bytes, width, height } = await this.#step(() => normalizeAssistantImage(original))
    const id = await this.#step(() => sha256(bytes))
    const reference: AssistantImageReference = {
      id,
      name: storedName(name),
      url: assistantImageUrl(id),
      mimeType: 'image/webp',
      width,
      height,
      byteLength: bytes.length,
    }
    await this.#keep(this.path(id), bytes, () => this.read(id))
    await this.#keep(this.path(id, 'json'), JSON.stringify(reference), () => this.#readSidecar(id))
    return reference
  }

  /** Leaves a whole file as it is and replaces a damaged one. */
  async #keep(path: string, content: string | Uint8Array, read: () => Promise<unknown>): Promise<void> {
    const now = new Date(systemEnv.now())
    // Before looking, or a collection could take the file between the look and the answer.
    await this.#step(() => utimes(path, now, now).catch(() => {}))
    const isWhole = await this.#step(() =>
      read().then(
        () => true,
        () => false,
      ),
    )
    if (!isWhole) await this.#step(() => writeDurableFile(path, content))
  }

  async describe(id: string): Promise<AssistantImageReference> {
    const reference = await this.#readSidecar(id)
    await this.read(id)
    return reference
  }

  async #readSidecar(id: string): Promise<AssistantImageReference> {
    const path = this.path(id, 'json')
    const entry = await this.#step(() => stat(path).catch(() => undefined))
    if (!entry?.isFile() || entry.size > MAX_SIDECAR_BYTES) throw invalidReference()
    const stored: unknown = JSON.parse(await this.#step(() => readFile(path, 'utf8')))
    const [reference] = parseAssistantImages([stored])
    if (reference?.id !== id) throw invalidReference()
    return reference
  }

  /** The bytes are checked against their name every time: they may go to a model, and to a page. */
  async read(id: string): Promise<Uint8Array> {
    const path = this.path(id)
    const entry = await this.#step(() => stat(path).catch(() => undefined))
    if (!entry?.isFile() || entry.size > MAX_ASSISTANT_IMAGE_BYTES) throw invalidReference()
    const bytes = await this.#step(() => readFile(path))
    if ((await this.#step(() => sha256(bytes))) !== id) throw invalidReference()
    return bytes
  }

  /** For models: many servers know only the older formats. */
  async readAsJpeg(id: string): Promise<Uint8Array> {
    const stored = await this.read(id)
    const { bytes } = await this.#step(() =>
      renderPicture(stored, { decode: {}, resize: {}, jpeg: { quality: 85 } }),
    )
    return bytes
  }

  /** Deletes what no message refers to, sent or not, and nobody has imported for a day. */
  async collect(referenced: ReadonlySet<string>, now: number = systemEnv.now()): Promise<void> {
    const isOld = (changedAt: number) => now - changedAt >= UNREFERENCED_IMAGE_MS
    for (const name of await this.#step(() => listFolder(this.root))) {
      const id = name.replace(/\.(webp|json)$/, '')
      if (id === name || !isAssistantImageId(id) || referenced.has(id)) continue
      const path = join(this.root, name)
      const entry = await this.#step(() => stat(path))
      // Looked at again in the same turn as the deletion: an import may just have claimed it.
      if (isOld(entry.mtimeMs) && isOld(statSync(path).mtimeMs)) rmSync(path)
    }
  }

  async #step<T>(work: () => Promise<T>): Promise<T> {
    this.#assertCurrent()
    const result = await work()
    this.#assertCurrent()
    return result
  }
}

function storedName(name: string): string {
  return name.replace(/[/\\\p{Cc}]/gu, '_').slice(0, MAX_IMAGE_NAME_LENGTH) || 'Image'
}

/** The store of the account that the calling work belongs to. */
export function assistantImages(): AssistantImageRepository {
  const { generation } = accountRuntime
  const assertCurrent = () => {
    accountRuntime.assertAccessible()
    if (accountRuntime.generation !== generation) throw new Error('ACCOUNT_CONTEXT_EXPIRED')
  }
  assertCurrent()
  return new AssistantImageRepository(localDataPaths().assistantImagesPath, assertCurrent)
}

/** Runs once per mount, while the account is not accessible yet: only the generation can tell that it left. */
export async function collectAssistantImages(database: LocalDatabase, paths: LocalDataPaths): Promise<void> {
  const { generation } = accountRuntime
  const repository = new AssistantImageRepository(paths.assistantImagesPath, () => {
    if (accountRuntime.generation !== generation) throw new Error('ACCOUNT_CONTEXT_EXPIRED')
  })
  await repository.collect(await referencedAssistantImages(database))
}

/** Whatever pages keep of unsent messages names its pictures by their ids. */
const listUnsentImages = (connection: Connection): string[] =>
  (
    connection.prepare('SELECT json FROM unsaved_texts WHERE json IS NOT NULL').pluck().all() as string[]
  ).flatMap((json) => json.match(/\b[0-9a-f]{64}\b/g) ?? [])

const PARTS_PER_READ = 2000

/** Every message ever sent is looked at, so it is done in parts with room for other work between them. */
async function referencedAssistantImages(database: LocalDatabase): Promise<Set<string>> {
  const ids = new Set(database.read(listUnsentImages))
  for (let after = 0; ;) {
    const parts = database.read(
      (connection) =>
        connection
          .prepare(
            `SELECT rowid, CASE WHEN kind = 'text' THEN payload_json -> '$.images' END AS images
             FROM ai_assistant_message_parts WHERE rowid > ? ORDER BY rowid LIMIT ${PARTS_PER_READ}`,
          )
          .all(after) as { rowid: number; images: string | null }[],
    )
    for (const { images } of parts) {
      if (images) for (const { id } of parseAssistantImages(JSON.parse(images))) ids.add(id)
    }
    const last = parts.at(-1)
    if (!last || parts.length < PARTS_PER_READ) return ids
    after = last.rowid
    await setImmediate()
  }
}
