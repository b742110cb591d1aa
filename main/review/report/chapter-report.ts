import {
  analyzeChapterEnding,
  analyzeStructuralChapterEnding,
  createLintEngine,
} from '../../../shared/lint/engine/index.ts'
import { type LintViolation, splitParagraphs } from '../../../shared/lint/index.ts'
import type { ChapterReport, LintSummary } from '../../../shared/review/index.ts'
import { localWordCount } from '../../../shared/text/index.ts'
import { accessToWords } from '../../novel/index.ts'
import { type LocalDatabase, systemEnv } from '../../runtime/index.ts'
import { listChapterFindings, readChapterReviewStatus } from '../consistency/index.ts'
import { buildLintConfigSnapshot, lintChapter } from '../lint/index.ts'
import { beatKeyOf, buildBeatAnnotationRequest, MIN_ANNOTATABLE_CHARS } from './annotate.ts'
import { hasOtherBeatAnnotation, placeBeatsInChapter, readBeatAnnotation } from './beats.ts'
import { computeNarrativeDensityCurve } from './density.ts'
import {
  CHAPTER_WORD_COUNT_BAND,
  computeOpeningCheckup,
  isOpeningWindowChapter,
  readOpeningChapters,
} from './opening-checkup.ts'
import { readChapterProse } from './prose.ts'

/** How a chapter reads now. Nothing of it is stored, and no model is asked. */
export async function buildChapterReport(database: LocalDatabase, chapterId: string): Promise<ChapterReport> {
  const chapter = await readChapterProse(database, chapterId)
  const { projectId, title, orderIndex, language, platform, text } = chapter
  const { config } = createLintEngine(database.read((db) => buildLintConfigSnapshot(db, { projectId })))
  const violations = await lintChapter(text, config)
  const isChinese = language === 'zh-CN'
  const density = computeNarrativeDensityCurve(text)
  const chineseEnding = isChinese ? analyzeChapterEnding(text) : null
  const key = beatKeyOf(chapter)
  const { proseHash, promptVersion } = key
  const paragraphs = splitParagraphs(text).map((paragraph) => paragraph.text)
  return accessToWords(() => database).read((db) => {
    const annotation = readBeatAnnotation(db, key)
    const findings = listChapterFindings(db, chapterId)
    return {
      chapterId,
      chapterTitle: title,
      ...readChapterReviewStatus(db, chapterId, text),
      wordCount: localWordCount(text),
      wordCountBand: isChinese ? CHAPTER_WORD_COUNT_BAND : null,
      density,
      ending: isChinese ? chineseEnding : analyzeStructuralChapterEnding(text),
      lint: summarizeViolations(violations),
      findings,
      findingCountsByType: countEach(findings.map(({ type }) => type)).map(([type, count]) => ({
        type,
        count,
      })),
      beats: annotation && {
        proseHash,
        promptVersion,
        ...annotation,
        beats: placeBeatsInChapter(annotation.beats, paragraphs),
      },
      beatAnnotationMeta: {
        proseHash,
        promptVersion,
        estimatedTokens: buildBeatAnnotationRequest(chapter).estimatedTokens,
        hasStaleAnnotation: hasOtherBeatAnnotation(db, key),
        isTooShort: text.trim().length < MIN_ANNOTATABLE_CHARS,
      },
      ...(isChinese &&
        isOpeningWindowChapter(orderIndex) && {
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
      generatedAt: systemEnv.now(),
    }
  })
}

function summarizeViolations(violations: readonly LintViolation[]): LintSummary {
  const bySeverity = { info: 0, warning: 0, danger: 0 }
  for (const { severity } of violations) bySeverity[severity]++
  const categories = countEach(violations.map(({ category }) => category))
  return {
    total: violations.length,
    byCategory: categories.map(([category, count]) => ({ category, count })),
    bySeverity,
  }
}

/** The most frequent first. */
function countEach<Value extends string>(values: readonly Value[]): [Value, number][] {
  const counts = new Map<Value, number>()
  for (const value of values) counts.set(value, (counts.get(value) ?? 0) + 1)
  return [...counts].sort(
    ([one, count], [other, otherCount]) => otherCount - count || one.localeCompare(other),
  )
}
