/*
 * Turns the spans read of a source into counts and a sentence that limits what may be claimed from
 * them. Spans are grouped by chapter, overlaps are merged, and the result is tallied separately
 * for chapters and web pages. Once a page was read, the sentence speaks of pages; otherwise it
 * compares the chapters read with those known.
 */
import { chaptersAmong, type ReadingScope } from '../../../shared/research/index.ts'
import type { Language } from '../../../shared/text/index.ts'
import type { TaskSource } from '../books/index.ts'
import type { ReadSpan } from './spans.ts'

/** How much of a book was read, and what that allows to say about it. */
export function readingScopeOf(
  source: TaskSource,
  spans: readonly ReadSpan[],
  language: Language,
): ReadingScope {
  const byChapter = new Map<string, ReadSpan[]>()
  for (const span of spans) {
    const own = byChapter.get(span.chapterId)
    if (own) own.push(span)
    else byChapter.set(span.chapterId, [span])
  }
  const counted = new Set(chaptersAmong(source.chapters))
  let charactersRead = 0
  const read = { chapter: 0, page: 0 }
  const fullyRead = { chapter: 0, page: 0 }
  for (const chapter of source.chapters) {
    // An entry without a reading unit is a chapter.
    const { id, charCount, readingUnit = 'chapter', sourceTruncated } = chapter
    const own = byChapter.get(id)
    if (!own) continue
    const covered = lengthOf(own)
    // Characters are added before the check below, so a section that isn't counted as a chapter
    // still adds to the text read.
    charactersRead += covered
    if (readingUnit === 'chapter' && !counted.has(chapter)) continue
    read[readingUnit]++
    // A truncated source never counts as fully read, even if the spans cover all that was kept of
    // it.
    if (covered >= charCount && !sourceTruncated) fullyRead[readingUnit]++
  }
  const { catalogComplete } = source
  const counts = {
    catalogComplete,
    knownChapters: [...counted].filter(({ readingUnit }) => !readingUnit).length,
    readChapters: read.chapter,
    fullyReadChapters: fullyRead.chapter,
    charactersRead,
  }
  // A single page read is enough to switch to the wording for pages; the chapter counts stay in
  // the result either way.
  if (read.page === 0) return { ...counts, limitation: limitationOf(counts, language) }
  const pages = { readPages: read.page, fullyReadPages: fullyRead.page }
  return { ...counts, ...pages, limitation: limitationOfPages(pages, language) }
}

function limitationOfPages(
  { readPages, fullyReadPages }: { readPages: number; fullyReadPages: number },
  language: Language,
): string {
  return language === 'zh-CN'
    ? `实际读取 ${readPages} 个网页，其中 ${fullyReadPages} 个已读完所保留的页面内容。网页包含可见链接和导航，网页数不等于章节数。作品总章节数：未知。结论仅针对实际返回的材料，已观察到的章节范围在分析中说明。`
    : `Read ${readPages} web pages (${fullyReadPages} complete retained documents). These include visible links and page navigation; page counts are not chapter counts. Total chapters: unknown. Conclusions apply only to the returned material; the analysis describes the observed chapter range.`
}

/** What was read twice counts once. */
function lengthOf(spans: readonly ReadSpan[]): number {
  let length = 0
  let until = 0
  // Sorting by start lets one running end detect overlaps. For 0 to 60 and 40 to 90, the first
  // adds 60 and the second 90 - 60 = 30, so 90 in all. A span that lies within an earlier one
  // would come out negative and adds 0.
  for (const { start, end } of spans.toSorted((one, other) => one.start - other.start)) {
    length += Math.max(0, end - Math.max(start, until))
    until = Math.max(until, end)
  }
  return length
}

function limitationOf(
  { catalogComplete, knownChapters, readChapters, fullyReadChapters }: Omit<ReadingScope, 'limitation'>,
  language: Language,
): string {
  const isChinese = language === 'zh-CN'
  // Both conditions are needed: with an incomplete catalog, having read the known chapters says
  // nothing about the rest.
  if (catalogComplete && fullyReadChapters === knownChapters) {
    return isChinese
      ? '本次运行已读取所提供目录中的全部章节；这不代表材料包含整部作品，结论仅适用于实际已读材料。'
      : 'All chapters in the catalog provided for this run were read. This does not establish that the entire work was provided; conclusions apply only to the material read.'
  }
  // The three numbers add up to the known chapters: with 10 known, 4 read and 3 of them fully, 1
  // is partly read and 6 are unread.
  const partly = readChapters - fullyReadChapters
  const unread = knownChapters - readChapters
  if (isChinese) {
    const catalog = catalogComplete
      ? '已列全本次所提供的目录，但材料可能只涵盖作品的一部分。'
      : '作品总章节数未知，目录尚不完整。'
    return `实际部分阅读：完整读取 ${fullyReadChapters} 章，部分读取 ${partly} 章，已知未读 ${unread} 章。${catalog}结论仅针对实际已读材料。`
  }
  const catalog = catalogComplete
    ? 'The provided catalog is fully enumerated, but may cover only part of the work.'
    : 'The catalog is incomplete; later chapters may be missing.'
  return `Partial reading: ${fullyReadChapters} chapters fully read, ${partly} partly read, ${unread} known chapters unread. ${catalog} Claims are limited to the material actually read.`
}
