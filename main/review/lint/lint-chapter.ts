/*
 * Runs the chapter-wide checks first, then the paragraph checks in slices of twenty, with a pause
 * and a look at the abort signal before each slice, and merges both into one sorted list.
 */
import { analyzeChapterStats, analyzeParagraphs } from '../../../shared/lint/engine/index.ts'
import { type LintConfig, type LintViolation, toParagraphInputs } from '../../../shared/lint/index.ts'
import { pauseEvery } from '../../runtime/index.ts'

const PARAGRAPHS_AT_ONCE = 20

/** All hints of a chapter in its order. Saves and other requests have their turn in between. */
export async function lintChapter(
  prose: string,
  config: LintConfig,
  { signal, pause = pauseEvery(10) }: { signal?: AbortSignal; pause?: () => Promise<void> } = {},
): Promise<LintViolation[]> {
  const lines = toParagraphInputs(prose)
  const found = analyzeChapterStats(prose, config)
  for (let from = 0; from < lines.length; from += PARAGRAPHS_AT_ONCE) {
    await pause()
    signal?.throwIfAborted()
    const some = lines.slice(from, from + PARAGRAPHS_AT_ONCE)
    for (const [index, { violations }] of analyzeParagraphs(some, config).entries()) {
      // Paragraph hints count from the start of their own paragraph: one at 2 to 6 in a paragraph
      // with offset 100 lands at 102 to 106.
      const { offset } = some[index]!
      for (const hint of violations)
        found.push({ ...hint, start: hint.start + offset, end: hint.end + offset })
    }
  }
  return found.sort((one, other) => one.start - other.start || one.end - other.end)
}
