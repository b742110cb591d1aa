/*
 * Opens the settlement of one chapter: it brings the stored text up to date, gathers what the
 * ledger holds of it, and makes a draft of that for later calls to stage and submit. Once the
 * prose is stored, the rest runs in one write callback, so the draft's content, the digest it is
 * bound to and the baseline for the model all derive from a single preparation. The submitting
 * tool uses the same digest function to see whether the draft still rests on the same ground.
 */
import { z } from 'zod'
import { nearestLanguage } from '../../../../shared/text/index.ts'
import { digestOf, DocumentError, resolveAgentProjectId } from '../../../assistant/calls/index.ts'
import type { ToolScope } from '../../../assistant/index.ts'
import {
  CHANGESET_SECTIONS,
  type ChapterStoryPreparation,
  prepareChapterStorySync,
} from '../../../story/index.ts'
import { assertOwnChapter } from '../../catalogue/chosen.ts'
import { defineTool } from '../../catalogue/tool.ts'
import { formatLocators } from '../../documents/formats.ts'
import { chapterDocument, unreadChapter } from '../../documents/kinds/chapters.ts'
import { formatNotes } from './changeset-format.ts'
import { CHAPTER_SYNC_DOCUMENT_MAX_CHARS, chapterSyncSkeleton } from './changeset-text.ts'
import { createDraft, draftPath } from './drafts.ts'
import { storeLatestProse } from './latest-prose.ts'
import { describePreparation, fitsInline } from './preparation-view.ts'
import { describeWarning } from './settlement-lines.ts'

/** What a draft is bound to: the chapter's text, its records, and what they may speak of. */
export const revisionOfPreparation = (chapter: ChapterStoryPreparation): string => digestOf([chapter])

const NEXT = 'Stage ops and explicit keep indexes, then sync_chapter_story with this ref.'

export const prepareChapterSync = (scope: ToolScope) =>
  defineTool({
    description:
      'Prepare settlement of written chapter prose. Returns an editable changeset draft, immutable baseline and format guidance; no ledger writes. Review the inline baseline (read its handle only when too large), choose keep/revise/retract for every old record, then submit with sync_chapter_story. Re-prepare after prose changes.',
    input: z.strictObject({ chapter: z.string().min(1).max(200).describe('ref of list_chapters.') }),
    handles: { chapter: 'chapter' },
    async run({ chapter: chapterId }, context) {
      // The words that were just typed count, for the settlement as for the day's goal.
      await storeLatestProse(chapterId)
      // The callback is synchronous, so the awaited storing of typed words has to be finished
      // before it starts.
      return context.write((connection) => {
        assertOwnChapter(connection, scope, chapterId)
        const projectId = resolveAgentProjectId(connection, scope)
        const chapter = prepareChapterStorySync(connection, projectId, chapterId)
        const recorded = Object.fromEntries(
          CHANGESET_SECTIONS.map((section) => [section, chapter[section].length]),
        )
        // An empty chapter is refused only if the ledger has nothing of it either. With no text
        // but one old event it passes, so records of a text that was emptied later can still be
        // decided on.
        if (!chapter.bodyChars && !Object.values(recorded).some(Boolean))
          throw new DocumentError(
            'CHAPTER_BODY_REQUIRED',
            'Write the chapter prose before preparing its Story Ledger settlement.',
          )
        const content = chapterSyncSkeleton(chapter)
        // A length exactly at the limit passes. The refusal comes before the draft is created, so
        // none is left behind, and nothing is cut off, because every old record needs its own
        // decision.
        if (content.length > CHAPTER_SYNC_DOCUMENT_MAX_CHARS)
          throw new DocumentError(
            'DOCUMENT_TOO_LARGE',
            'The complete chapter baseline exceeds the document limit; it cannot be truncated safely.',
          )
        // The digest covers the whole preparation and not just the prose: a changed open promise
        // or visible claim alters it as well.
        const baseRevision = revisionOfPreparation(chapter)
        const { draft, ref } = createDraft(connection, scope, {
          projectId,
          chapterId,
          baseRevision,
          content,
        })
        const baseline = describePreparation(connection, scope, projectId, chapter)
        const { locator } = chapterDocument(connection, projectId, chapterId)
        const unread = unreadChapter(connection, scope, projectId, chapterId)
        const count = chapter.danglingReferences.length
        // Three dangling references make one warning with a count of 3. With none this is false,
        // and the list of warnings stays empty.
        const dangling = count > 0 && ({ kind: 'dangling_reference', count } as const)
        const language = nearestLanguage(scope.interfaceLanguage)
        // The chapter is spread here with its own ids, while the baseline in modelView carries
        // handles. A baseline above 57,344 bytes is replaced by a locator of kind chapter-story,
        // to be read as a document. Bytes count, not characters: Chinese text at three bytes each
        // gets there after about 19,000 characters.
        return {
          ok: true,
          status: 'editing',
          kind: 'chapter-sync',
          draftPath: draftPath(draft.id),
          recorded,
          fromEarlier: { promises: chapter.openPromises.length, claims: chapter.visibleClaims.length },
          details: { warnings: dangling ? [describeWarning(dangling, language)] : [] },
          ...chapter,
          modelView: {
            ref,
            baseline: fitsInline(baseline) ? baseline : { ...locator, kind: 'chapter-story' },
            ...(unread && { readFirst: unread }),
            ...formatNotes(scope.language),
            schema: formatLocators('chapter-sync').schema,
            next: NEXT,
          },
        }
      })
    },
  })
