/*
 * Checks what a page sends for an import and passes it on. Preview and commit share the rules for
 * language and pattern, and both take either a manuscript or the ID of one. They also get the page
 * that asks, while the sample novel needs no more than a language.
 */
import { z } from 'zod'
import { CHAPTER_TITLE_MAX_CHARS, PROJECT_LANGUAGES } from '../../../shared/novel/index.ts'
import { answer } from '../../ipc/index.ts'
import { accessTo, type DatabaseAccessor } from '../../runtime/index.ts'
import { commitImport, previewImport } from './manuscript-import.ts'
import { createSampleNovel, readSampleNovel } from './sample-novel.ts'

const language = z.enum(PROJECT_LANGUAGES)
/**
 * The format decides what comes with it: text for txt and md, bytes for docx.
 */
const source = z.union([
  z.object({ format: z.enum(['txt', 'md']), text: z.string() }),
  z.object({ format: z.literal('docx'), bytes: z.instanceof(Uint8Array) }),
])
const division = { language, patternSource: z.string().max(1000).optional() }
const commit = {
  ...division,
  title: z.string().trim().min(1).max(500),
  chapterEdits: z.array(
    z.object({
      title: z.string().trim().min(1).max(CHAPTER_TITLE_MAX_CHARS),
      mergeWithPrevious: z.boolean(),
      isLeftOut: z.boolean().optional(),
    }),
  ),
}
const sourceId = z.string().max(100)

/**
 * The first shape that fits is taken, and it drops keys it doesn't know. An input with both a
 * source and a sourceId therefore counts as one with a source.
 */
const previewInput = z.union([z.object({ ...division, source }), z.object({ ...division, sourceId })])
const commitInput = z.union([z.object({ ...commit, source }), z.object({ ...commit, sourceId })])

export function registerImportHandlers(getDatabase: DatabaseAccessor): void {
  const { write } = accessTo(getDatabase)
  answer('projectImportPreview', previewInput, (input, { page }) => previewImport(page, input))
  answer('projectImportCommit', commitInput, (input, { page }) => commitImport(page, getDatabase(), input))
  answer('projectCreateSample', z.object({ language }), async ({ language: chosen }) => {
    // Read before the write is requested, so that the write has no files to wait for.
    const sample = await readSampleNovel(chosen)
    return write((db) => createSampleNovel(db, chosen, sample))
  })
}
