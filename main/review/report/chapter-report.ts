/*
 * Puts together the report on one chapter from its prose as it is now. What needs only the text is
 * worked out first, with pauses in between: hints, density and the Chinese ending. One last read
 * of the database then adds what is stored, such as findings and beats. The checkup of the opening
 * comes in only for a Chinese chapter within the opening window, once the texts of the opening
 * chapters have been fetched.
 */
import {
  analyzeChapterEnding,
  analyzeStructuralChapterEnding,
  createLintEngine,
} from '../../../shared/lint/engine/index.ts'
import { type LintViolation, splitParagraphs } from '../../../shared/lint/index.ts'
import type { ChapterReport, LintSummary } from '../../../shared/review/index.ts'
import { localWordCount } from '../../../shared/text/index.ts'
import { accessToWords, fetchChapterTexts } from '../../novel/index.ts'
import { type LocalDatabase, pauseEvery } from '../../runtime/index.ts'
import { listChapterFindings, readChapterReviewStatus } from '../consistency/index.ts'
import { buildLintConfigSnapshot, lintChapter } from '../lint/index.ts'
import { beatKeyOf, buildBeatAnnotationRequest, MIN_ANNOTATABLE_CHARS } from './annotate.ts'
import { hasOtherBeatAnnotation, placeBeatsInChapter, readBeatAnnotation } from './beats.ts'
import { computeNarrativeDensityCurve } from './density.ts'
import {
  CHAPTER_WORD_COUNT_BAND,
  computeOpeningCheckup,
  isOpeningWindowChapter,
  listOpeningChapterIds,
  readOpeningChapters,
} from './opening-checkup.ts'
import { readChapterProse } from './prose.ts'

/** The chapter's author may be typing on already, and a key must not wait until all of it is read. */
const MS_AT_ONCE = 3

/** How a chapter reads now. Nothing of it is stored, and no model is asked. */
export async function buildChapterReport(database: LocalDatabase, chapterId: string): Promise<ChapterReport> {
  const chapter = await readChapterProse(database, chapterId)
  const { projectId, orderIndex, language, platform, text } = chapter
  // Handed to lintChapter too, in place of its default of 10, so the whole report keeps to the
  // shorter stretch.
  const pause = pauseEvery(MS_AT_ONCE)
  const { config } = createLintEngine(database.read((db) => buildLintConfigSnapshot(db, { projectId })))
  const violations = await lintChapter(text, config, { pause })
  const isChinese = language === 'zh-CN'
  // The cheap questions come first, so that texts are fetched only for a report that can use them.
  // If the result is false, spreading it below adds no openingCheckup at all.
  const tellsOfOpening =
    isChinese &&
    isOpeningWindowChapter(orderIndex) &&
    // Without a network a chapter may still be in the cloud.
    (await fetchChapterTexts(
      database,
      database.read((db) => listOpeningChapterIds(db, projectId)),
    ))
  await pause()
  const density = computeNarrativeDensityCurve(text)
  await pause()
  // Worked out before the read because it is used twice there: as the ending of this report and in
  // the opening checkup. For other languages it is null, and the structural check takes its place.
  const chineseEnding = isChinese ? analyzeChapterEnding(text) : null
  const key = beatKeyOf(chapter)
  const paragraphs = splitParagraphs(text).map((paragraph) => paragraph.text)
  await pause()
  // Nothing is awaited in here. The text, density and hints all come from the prose read at the
  // start, so an edit made during the pauses cannot mix two versions of this chapter in one
  // report.
  return accessToWords(() => database).read((db) => {
    // Null when no beats are stored for this very text. The report then has null for its beats,
    // while hasStaleAnnotation can still tell of beats from another text or prompt version.
    const annotation = readBeatAnnotation(db, key)
    return {
      chapterId,
      ...readChapterReviewStatus(db, chapterId, text),
      wordCount: localWordCount(text),
      wordCountBand: isChinese ? CHAPTER_WORD_COUNT_BAND : null,
      density,
      ending: isChinese ? chineseEnding : analyzeStructuralChapterEnding(text),
      lint: summarizeViolations(violations),
      findings: listChapterFindings(db, chapterId),
      beats: annotation && { ...annotation, beats: placeBeatsInChapter(annotation.beats, paragraphs) },
      beatAnnotationMeta: {
        estimatedTokens: buildBeatAnnotationRequest(chapter).estimatedTokens,
        hasStaleAnnotation: hasOtherBeatAnnotation(db, key),
        isTooShort: text.trim().length < MIN_ANNOTATABLE_CHARS,
      },
      ...(tellsOfOpening && {
        openingCheckup: computeOpeningCheckup(
          readOpeningChapters(db, projectId, {
            chapterId,
            orderIndex,
            text,
            density,
            ending: chineseEnding,
            beats: annotation?.beats ?? null,
          }),
          platform,
        ),
      }),
    }
  })
}

/**
 * The largest category comes first, and equal counts go by name, so the order does not hang on
 * which hint was found first: 3 of b, 1 of c and 1 of a come out as b, a, c.
 */
function summarizeViolations(violations: readonly LintViolation[]): LintSummary {
  const counts = new Map<string, number>()
  for (const { category } of violations) counts.set(category, (counts.get(category) ?? 0) + 1)
  return {
    total: violations.length,
    byCategory: Array.from(counts, ([category, count]) => ({ category, count })).sort(
      (one, other) => other.count - one.count || one.category.localeCompare(other.category),
    ),
  }
}
