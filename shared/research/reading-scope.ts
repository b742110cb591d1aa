/*
 * Checks the tallies of how much of a book was read and puts them into one sentence, in English or
 * Chinese. Version 4 snapshots store the object, and `researchReportText` prints the sentence
 * after the sections.
 */
import { z } from 'zod'

const count = z.number().int().min(0)

/** What of a book was read before its report was written. */
export const readingScopeSchema = z.object({
  catalogComplete: z.boolean(),
  knownChapters: count,
  readChapters: count,
  fullyReadChapters: count,
  charactersRead: count,
  /** Only where web pages were read. */
  readPages: count.optional(),
  fullyReadPages: count.optional(),
  limitation: z.string(),
})

export type ReadingScope = z.infer<typeof readingScopeSchema>

type CountsOfScope = Pick<
  ReadingScope,
  'readPages' | 'fullyReadChapters' | 'readChapters' | 'knownChapters' | 'charactersRead'
>

/** The numbers as one sentence. */
export function readingScopeText(scope: CountsOfScope, isEnglish: boolean): string {
  const { readPages, fullyReadChapters, readChapters, knownChapters, charactersRead } = scope
  // Zero pages count as pages too: only an absent `readPages` leads to the sentence about
  // chapters. With it, chapter counts are left out and their total is called unknown, whatever
  // `knownChapters` holds.
  if (readPages !== undefined) {
    return isEnglish
      ? `${readPages} web pages read; ${charactersRead} characters returned. Total chapters: unknown.`
      : `实际读取 ${readPages} 个网页，已返回 ${charactersRead} 字符；章节总数：未知。`
  }
  return isEnglish
    ? `${fullyReadChapters} fully read / ${readChapters} read / ${knownChapters} known chapters; ${charactersRead} characters read.`
    : `完整阅读 ${fullyReadChapters} 章，实际触及 ${readChapters} 章，已知目录 ${knownChapters} 章；已读 ${charactersRead} 字符。`
}
