import { REFERENCE_MAX_FILE_BYTES } from '../../../shared/research/books.ts'

const MIB = 1024 * 1024

export interface DocumentLimits {
  /** The size of one file. */
  maxInputBytes: number
  /** What all entries of an archive say they hold unpacked. */
  maxExpandedBytes: number
  /** What one entry may hold unpacked. */
  maxEntryBytes: number
  maxEntries: number
  maxChapters: number
  /** The characters of all chapters together. */
  maxTextChars: number
}

export const REFERENCE_LIMITS: Readonly<DocumentLimits> = Object.freeze({
  maxInputBytes: REFERENCE_MAX_FILE_BYTES,
  maxExpandedBytes: 64 * MIB,
  maxEntryBytes: 16 * MIB,
  maxEntries: 10_000,
  maxChapters: 10_000,
  maxTextChars: 16 * MIB,
})

/** A long novel is one entry of its file, with some twenty bytes of markup for each character. */
export const MANUSCRIPT_LIMITS: Readonly<DocumentLimits> = Object.freeze({
  ...REFERENCE_LIMITS,
  maxEntryBytes: REFERENCE_LIMITS.maxExpandedBytes,
})

/** Stored with every parsed book: whoever changes what a book is parsed into raises it. */
export const REFERENCE_PARSER_VERSION = '2'
export const FIRST_PARSER_VERSION = '1'

export type ReferenceImportErrorCode =
  | 'unsafe_archive'
  | 'document_too_large'
  | 'invalid_document'
  | 'encrypted_document'
  | 'unsupported_format'
  | 'empty_document'
  | 'cancelled'
  | 'timed_out'

export class ReferenceImportError extends Error {
  override name = 'ReferenceImportError'
  readonly code: ReferenceImportErrorCode
  constructor(code: ReferenceImportErrorCode) {
    super(code)
    this.code = code
  }
}

export function refuse(code: ReferenceImportErrorCode): never {
  throw new ReferenceImportError(code)
}
