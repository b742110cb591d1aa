/*
 * Offers the prose check to the model as a tool. One read of the database turns the ref into a
 * chapter of this novel and takes the lint settings; the prose then comes from the document
 * service. The hints are filtered by the range first, then counted, and cut to thirty last.
 */
import { z } from 'zod'
import { createLintEngine } from '../../../shared/lint/engine/index.ts'
import { DocumentError, resolveAgentProjectId, resolveMention } from '../../assistant/calls/index.ts'
import type { ToolScope } from '../../assistant/index.ts'
import { requireChapterDocumentService } from '../../novel/index.ts'
import { findChapterAnchorRow } from '../../story/index.ts'
import { defineTool } from '../../tools/index.ts'
import { buildLintConfigSnapshot } from './config-snapshot.ts'
import { lintChapter } from './lint-chapter.ts'

const MAX_HITS = 30

/**
 * The end is exclusive, so 0 to 1 is the smallest range.
 */
const range = z
  .strictObject({ start: z.int().min(0), end: z.int().min(1) })
  .refine(({ start, end }) => end > start, 'end must be greater than start.')

/** What the author's editor marks in a chapter, for the model that has written it. */
export const lintProse = (scope: ToolScope) =>
  defineTool({
    description:
      'Check the prose of a written chapter with the editor’s settings: worn phrases, words that the author avoids, and words that publishing platforms object to. chapter: a ref from list_chapters. Answers how many of each category there are, and the first 30 with offsets as read_document counts them. range narrows that to a part.',
    input: z.strictObject({ chapter: z.string().min(1).max(128), range: range.nullish() }),
    async run({ chapter, range: wanted }, { signal }) {
      const { title, chapterId, config } = scope.database.read((connection) => {
        const projectId = resolveAgentProjectId(connection, scope)
        const id = resolveMention(connection, scope, chapter, 'chapter')
        // A ref that resolves is not enough: the chapter must also be found under the project of
        // this scope, or the call ends in SCOPE_DENIED.
        const found = findChapterAnchorRow(connection, projectId, id)
        if (!found) throw new DocumentError('SCOPE_DENIED', 'Use a chapter in this novel.')
        return {
          title: found.title,
          chapterId: id,
          config: createLintEngine(buildLintConfigSnapshot(connection, { projectId })).config,
        }
      })
      const { text } = await requireChapterDocumentService().readProse(chapterId)
      // Overlap by one character is enough: for a range of 10 to 20 a hint at 8 to 11 stays and
      // one at 6 to 10 goes. Without a range all hints stay.
      const found = (await lintChapter(text, config, { signal })).filter(
        ({ start, end }) => !wanted || (end > wanted.start && start < wanted.end),
      )
      const totals: Record<string, number> = {}
      for (const { category } of found) totals[category] = (totals[category] ?? 0) + 1
      const hits = found
        .slice(0, MAX_HITS)
        .map(({ category, start, end, excerpt }) => ({ category, start, end, excerpt }))
      // Both totals are taken before the cut, so the model can tell from them that there are more
      // hints than it sees.
      return { chapter, title, totals, total: found.length, hits }
    },
  })
