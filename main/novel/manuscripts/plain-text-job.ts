import { readFile } from 'node:fs/promises'
import type { Language } from '../../../shared/text/index.ts'
import { ReferenceImportError, type ReferenceImportErrorCode } from './limits.ts'
import { keepPlainText, type PlainTextIndex } from './plain-text.ts'

export interface PlainTextJob {
  /** The name of the file, whose ending says what it is. */
  name: string
  /** The file itself, or where it lies. */
  source: Uint8Array | string
  /** Where its text belongs, without an ending. */
  place: string
  /** What it is most likely written in. */
  language: Language
}

export type PlainTextAnswer =
  | { ok: true; index: PlainTextIndex }
  | { ok: false; code: ReferenceImportErrorCode }
  | { ok: false; error: string }

export async function runPlainTextJob({
  name,
  source,
  place,
  language,
}: PlainTextJob): Promise<PlainTextAnswer> {
  try {
    const bytes = typeof source === 'string' ? await readFile(source) : source
    return { ok: true, index: await keepPlainText({ name, bytes }, { place, language }) }
  } catch (error) {
    if (error instanceof ReferenceImportError) return { ok: false, code: error.code }
    return { ok: false, error: error instanceof Error ? error.message : String(error) }
  }
}
