/*
 * Connects the page's two export requests, the preview and the export itself, to the functions
 * that carry them out. Both go by one input schema, so a preview takes the same options as the
 * export it stands for.
 */
import { z } from 'zod'
import { EXPORT_FORMATS, EXPORT_PRESET_IDS } from '../../../shared/novel/index.ts'
import { answer } from '../../ipc/index.ts'
import type { DatabaseAccessor } from '../../runtime/index.ts'
import { exportNovel, previewExport } from './export-novel.ts'

const id = z.string().max(200)

/**
 * Options left out stay undefined here, and the defaults are chosen where a format is written.
 */
const exportNovelInputSchema = z.object({
  projectId: id,
  format: z.enum(EXPORT_FORMATS),
  options: z
    .object({
      chapterIds: z.array(id).optional(),
      includeTitlePage: z.boolean().optional(),
      includeChapterTitles: z.boolean().optional(),
      includeAuthorNotes: z.boolean().optional(),
      exportPreset: z.enum(EXPORT_PRESET_IDS).optional(),
      author: z.string().max(200).optional(),
    })
    .optional(),
})

export function registerExportHandlers(getDatabase: DatabaseAccessor): void {
  // The accessor is called within each request, not at registration, so the handlers hold no
  // connection of their own.
  answer('projectExportPreview', exportNovelInputSchema, (input) => previewExport(getDatabase(), input))
  answer('projectExport', exportNovelInputSchema, (input, { page }) =>
    exportNovel(getDatabase(), input, page.windowId),
  )
}
