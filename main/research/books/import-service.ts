import type {
  ReferenceCommit,
  ReferenceImportFailure,
  ReferenceSourceSummary,
  StagedReference,
} from '../../../shared/research/index.ts'
import { parseReferenceInWorker } from '../../novel/index.ts'
import type {
  ParsedReferenceDocument,
  ReferenceImportError,
  ReferenceJob,
} from '../../novel/manuscripts/index.ts'
import { type DatabaseAccessor, systemEnv } from '../../runtime/index.ts'
import { clearImportMaterials, completeImportMaterial, releaseImportMaterial } from './held-texts.ts'
import {
  commitReferenceSource,
  findKnownRevision,
  mayBeOfEarlierVersion,
  stageReferenceSource,
} from './staging.ts'

interface ActiveImport {
  requestId: string
  abort: AbortController
}

/** Brings books in, for each page one at a time: a newer file takes the place of the one that is still being read. */
export class ReferenceImportService {
  readonly #getDatabase: DatabaseAccessor
  readonly #parse: typeof parseReferenceInWorker
  /** By the page that asks. */
  readonly #active = new Map<string, ActiveImport>()

  constructor(getDatabase: DatabaseAccessor, parse = parseReferenceInWorker) {
    this.#getDatabase = getDatabase
    this.#parse = parse
  }

  /** Reads the file, and keeps its text for as long as the author decides. */
  async stage(
    ownerId: string,
    requestId: string,
    file: { name: string; bytes: Uint8Array },
  ): Promise<StagedReference> {
    this.cancelOwner(ownerId)
    const own: ActiveImport = { requestId, abort: new AbortController() }
    this.#active.set(ownerId, own)
    const { signal } = own.abort
    const stagingId = systemEnv.uuid()
    try {
      const document = await this.#read(file, signal)
      const staged = { stagingId, ownerId, name: file.name, document }
      const preview = await this.#getDatabase().writeTransaction((db) =>
        signal.aborted ? 'cancelled' : (stageReferenceSource(db, staged) ?? 'document_too_large'),
      )
      return typeof preview === 'string'
        ? { status: 'failed', reason: preview }
        : { status: 'ready', preview }
    } catch (error) {
      releaseImportMaterial(stagingId, ownerId)
      const reason = reasonOf(error)
      if (!reason) throw error
      return { status: 'failed', reason }
    } finally {
      if (this.#active.get(ownerId) === own) this.#active.delete(ownerId)
    }
  }

  /** A book that an earlier version has taken in is read as it was then, since its research counts the letters of that text. */
  async #read(file: ReferenceJob, signal: AbortSignal): Promise<ParsedReferenceDocument> {
    const document = await this.#parse(file, signal)
    const database = this.#getDatabase()
    if (!database.read((db) => mayBeOfEarlierVersion(db, document))) return document
    const asFirst = await this.#parse({ ...file, asFirst: true }, signal).catch((error: unknown) => {
      // That version took in fewer books.
      if (reasonOf(error) && !signal.aborted) return undefined
      throw error
    })
    return asFirst && database.read((db) => findKnownRevision(db, asFirst)) ? asFirst : document
  }

  async commit(ownerId: string, input: ReferenceCommit): Promise<ReferenceSourceSummary> {
    const source = await this.#getDatabase().writeTransaction((db) =>
      commitReferenceSource(db, { ...input, ownerId }),
    )
    completeImportMaterial(input.stagingId, ownerId, source.revisionId)
    return { ...source, hasText: true }
  }

  /** An id that is no longer the latest cancels nothing. */
  cancel(ownerId: string, requestId: string): void {
    if (this.#active.get(ownerId)?.requestId === requestId) this.cancelOwner(ownerId)
  }

  /** The page is gone. */
  releaseOwner(ownerId: string): void {
    this.cancelOwner(ownerId)
    clearImportMaterials(ownerId)
  }

  cancelOwner(ownerId: string): void {
    this.#active.get(ownerId)?.abort.abort()
    this.#active.delete(ownerId)
  }
}

/** The class itself would bring all parsers into the start. */
const reasonOf = (error: unknown): ReferenceImportFailure | undefined =>
  error instanceof Error && error.name === 'ReferenceImportError'
    ? (error as ReferenceImportError).code
    : undefined
