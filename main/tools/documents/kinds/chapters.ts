/*
 * Lets the assistant find, read, search, write and take back the prose of a novel's chapters.
 * Paths carry the ids of project and chapter, and `chapterOf` checks both against the session's
 * novel before a text is read, written or restored. `mend` fits a model's words to the chapter
 * around them, and `write` applies a change to the latest text, copying the old one and updating
 * the plan in the same transaction. The `details` that `write` returns are what `overwritten` and
 * `undo` work from later.
 */
import { setImmediate as nextTurn } from 'node:timers/promises'
import { type DocumentKind, PROSE_WRITERS } from '../../../../shared/assistant/index.ts'
import { proseOf } from '../../../../shared/document/index.ts'
import { splitTitle } from '../../../../shared/novel/index.ts'
import { hasSameWords, keepSceneBreaks, marksOf, withMarksOf } from '../../../../shared/text/index.ts'
import {
  digestOf,
  DocumentError,
  readShownText,
  resolveAgentProjectId,
} from '../../../assistant/calls/index.ts'
import { bindForkRequestEnvelope, publishNews, type ToolScope } from '../../../assistant/index.ts'
import { markPlannedChapter } from '../../../assistant/record/index.ts'
import { AppIpcError } from '../../../ipc/index.ts'
import {
  awaitChapterTexts,
  type ChapterProse,
  hashChapterContent,
  placeOf,
  presentChapterId,
  readRevision,
  refuseRevisionRestore,
  requireChapterDocumentService,
  restoreChapterRevision,
  RevisionNotFoundError,
  snapshotChapterRevision,
  withoutStrangeIndents,
  writeOverLatestText,
} from '../../../novel/index.ts'
import { type Connection, statement } from '../../../runtime/index.ts'
import { applicationPorts } from '../../../shell/index.ts'
import { assertEntityWriteTarget } from '../../catalogue/chosen.ts'
import { announcePlan } from '../../plans/announce.ts'
import { withoutLeadingBreaks } from '../change.ts'
import { normalizeEscapedProse } from '../edits/escapes.ts'
import type { DocumentEntry, DocumentFamily, DocumentText } from '../family.ts'
import { type DocumentLocator, matchesLocator } from '../locators.ts'
import { readAlike } from '../looked-for.ts'
import { documentPath, parseDocumentPath } from '../paths.ts'
import { wantedInNovel } from './own-novel.ts'

const KIND = 'chapter'
/**
 * How many chapters are tested between two pauses. A search over 100 of them runs in rounds of 40,
 * 40 and 20, so that other work of the process gets its turn.
 */
const SEARCHED_AT_ONCE = 40

/** The prose of a novel's chapters, a line for each paragraph. */
export const chapterProse: DocumentFamily = {
  kind: KIND,
  format: {
    type: 'markdown',
    texts: {
      'zh-CN': {
        hint: '章节正文是当前章节的规范化纯文本：一行一段，只在场景之间空一行，原有的空行要保留，不写章节标题，不用 Markdown。',
        example: '雨停的时候，船已经走了。\n她把信折好，放回灯下。',
      },
      'en-US': {
        hint: 'The prose of this chapter as plain text: one paragraph a line, a blank line only between scenes, and keep those that are there. No chapter title, no Markdown.',
        example:
          'When the rain stopped, the boat had gone.\nShe folded the letter and put it back under the lamp.',
      },
    },
    maxChars: 1_000_000,
  },
  find: findByChapter(KIND, bodyPath),
  async read(scope, path) {
    return documentOf(path, await requireChapterDocumentService().readProse(chapterOf(scope, path)))
  },
  handOverTyped: async () => applicationPorts.application?.handOverTyped(),
  async narrow(scope, documents, isIn) {
    // Nothing is found in a text that is still on its way.
    const chapterIds = documents.map(({ path }) => chapterIdOf(path))
    try {
      await awaitChapterTexts(scope.database, chapterIds, 'writing')
    } catch (error) {
      if (!(error instanceof AppIpcError)) throw error
      throw new DocumentError(
        'TEXTS_AWAITED',
        'Texts of some chapters are still on their way from the cloud, so not all chapters can be searched. Name another kind or a single chapter, or try again later.',
      )
    }
    const left: DocumentEntry[] = []
    for (let from = 0; from < documents.length; from += SEARCHED_AT_ONCE) {
      await nextTurn()
      const own = documents.slice(from, from + SEARCHED_AT_ONCE)
      left.push(...scope.database.read((connection) => chaptersWith(connection, own, isIn)))
    }
    return left
  },
  // `start` and `end` bound the replaced passage in `whole`. Only when the complete text is
  // replaced are leading breaks and a repeated title taken off, since in a passage they may be
  // meant: `\n* * *\n` in place of the blank line in `x\n\ny` keeps both its breaks.
  mend(written, { start, end }, whole, { locator, marks = '' }) {
    const replaced = whole.slice(start, end)
    // Whoever writes such signs into a book on purpose has some there already.
    const plain = replaced !== whole && replaced.includes('\\') ? written : normalizeEscapedProse(written)
    // What models write often begins or ends with breaks, which would become empty paragraphs there.
    const text = replaced === whole ? withoutTitle(withoutLeadingBreaks(plain), locator.name, whole) : plain
    // Trailing breaks go only where nothing but blank space follows. Before further text they
    // separate the passage from it.
    const isLast = whole.slice(end).trim() === ''
    const trimmed = isLast ? text.trimEnd() : text
    // A passage whose words stay was changed for its signs and gaps.
    const isMeant = hasSameWords(trimmed, replaced)
    // Has to return before marks and gaps are evened out, or an edit from `x\ny` to `x\n\ny` could
    // lose the very blank line it was made for.
    if (isMeant && replaced !== whole) return trimmed
    // A complete text with unchanged words keeps its new signs but still goes through the scene
    // breaks below. Marks of the chapter beside it count only while this one is empty.
    const marked = isMeant ? trimmed : withMarksOf(trimmed, whole || marks)
    return keepSceneBreaks(withoutStrangeIndents(marked, replaced, whole), replaced, whole)
  },
  // Takes the nearest chapter that has words and is not in the trash. At equal distance the
  // earlier one wins: for chapter 5, chapter 4 comes before chapter 6.
  marksBeside(connection, path) {
    const text = connection
      .prepare(
        `SELECT beside.plain_text FROM chapters AS own JOIN chapters AS beside ON beside.project_id = own.project_id
         WHERE own.id = ? AND beside.id <> own.id AND beside.deleted_at IS NULL AND beside.word_count > 0
         ORDER BY abs(beside.order_index - own.order_index), beside.order_index LIMIT 1`,
      )
      .pluck()
      .get(chapterIdOf(path)) as string | undefined
    return marksOf(text ?? '')
  },
  async write(scope, path, change) {
    const chapterId = chapterOf(scope, path)
    // Looked up before anything is saved, so that a run's first write does not count itself as an
    // earlier one.
    const source = hasWrittenBefore(scope, path) ? 'agent_write' : 'agent_run'
    const documents = requireChapterDocumentService()
    let marked: ReturnType<typeof markPlannedChapter> = []
    let isWritten = false
    const result = await writeOverLatestText(documents, chapterId, async (expectedBodyRevision) => {
      const now = documentOf(path, await documents.readProse(chapterId))
      const text = change.apply(now)
      // A change that leaves the text as it is still commits its result, but makes no copy,
      // touches no plan and, as `isWritten` stays false, publishes no news.
      if (text === now.text) return change.commit(() => ({ revision: now.revision, details: { chapterId } }))
      const edit = { mode: 'replace', text, expectedBodyRevision, deviceId: scope.sessionId } as const
      return documents.applyProseEditInTransaction(chapterId, edit, ({ commit, written }) =>
        change.commit((connection) => {
          // The copy has to come before `commit`, while the chapter still holds the old text. Its
          // id goes into `details`, where undo finds it.
          const { id: revisionId } = snapshotChapterRevision(connection, chapterId, source)
          commit(connection)
          // `status` is what the plan shows from now on, and `before` is the opposite, for undo to
          // set again. A text of nothing but blanks counts as `pending`.
          const [status, before] = text.trim()
            ? (['written', 'pending'] as const)
            : (['pending', 'written'] as const)
          marked = markPlannedChapter(connection, scope.sessionId, chapterId, status)
          isWritten = true
          const { plainText, wordCount } = written
          return {
            revision: documentOf(path, { text: proseOf(plainText) }).revision,
            details: {
              chapterId,
              revisionId,
              contentHash: hashChapterContent(plainText),
              planBatchId: marked[0]?.plan.batchId,
              planStatus: before,
            },
            length: { wordCount, targetWordCount: plannedWords(connection, chapterId) },
          }
        }),
      )
    })
    // Reached only once the write has gone through. If it throws, neither the plan nor the news
    // below is sent.
    for (const { sessionId, plan } of marked) announcePlan(sessionId, plan)
    const { runId, sessionId } = scope
    if (isWritten && runId) {
      bindForkRequestEnvelope(runId)
      publishNews({ runId, sessionId }, 'chapter-content-written', { chapterId })
    }
    return result
  },
  assertChosen: (connection, scope, path) =>
    assertEntityWriteTarget(connection, scope, resolveAgentProjectId(connection, scope), {
      kind: 'chapter',
      id: chapterIdOf(path),
    }),
  overwritten({ database }, { details }) {
    try {
      const { plainText } = database.read((db) => readRevision(db, details.revisionId as string))
      return proseOf(plainText)
    } catch (error) {
      if (error instanceof RevisionNotFoundError) return undefined
      throw error
    }
  },
  async undo(scope, path, { details }) {
    const { database, sessionId } = scope
    // Of what lies in the trash nothing changes.
    const chapterId = chapterOf(scope, path)
    const {
      revisionId,
      contentHash,
      planBatchId,
      planStatus = 'pending',
    } = details as {
      revisionId: string
      contentHash: string
      planBatchId?: string
      planStatus?: 'pending' | 'written'
    }
    let marked: ReturnType<typeof markPlannedChapter> = []
    // `contentHash` belongs to the text that the write left. It lets the restore refuse once
    // somebody has written on, instead of throwing the newer words away.
    await restoreChapterRevision(database, requireChapterDocumentService(), {
      revisionId,
      contentHash,
      // Works on the connection of the restore, so that the plan is set back along with the text.
      // Only the batch that `write` marked is touched, and without one the plan stays as it is.
      alsoWrite(connection) {
        // It was this text by which the plan counted the chapter as written, or no longer.
        if (planBatchId)
          marked = markPlannedChapter(connection, sessionId, chapterId, planStatus, planBatchId)
      },
    }).catch(refuseRevisionRestore)
    for (const { sessionId: id, plan } of marked) announcePlan(id, plan)
  },
  artifact: ({ path, locator }) => {
    const [, projectId, , id] = parseDocumentPath(path).segments
    return { kind: KIND, id: id!, projectId: projectId!, title: locator.name }
  },
}

/** Models put a chapter's title above its text. The program shows it there already. */
function withoutTitle(text: string, title: string, whole: string): string {
  const [line = '', ...others] = text.split('\n')
  // Signs are stripped for the comparison only. With the title `Flood`, `## Chapter 2: FLOOD`
  // matches by its name part, and `**Chapter 2**` matches once the title is put behind it.
  // `Chapter 2 was missing.` matches in no way and stays.
  const heading = line.replace(/^#{1,6}\s|\*+/g, '').trim()
  // "The Storm", "Chapter 2: The Storm", and "Chapter 2" alone.
  const names = [heading, splitTitle(heading)?.name, splitTitle(`${heading}: ${title}`)?.name]
  const isTitle = names.some((name) => name && readAlike(name) === readAlike(title))
  // A title without any text below it is kept, as nothing would be left, and so is a line with
  // which the chapter already begins.
  return isTitle && others.length && !whole.startsWith(line) ? withoutLeadingBreaks(others.join('\n')) : text
}

/**
 * `chapterIdOf`, `chapterOf` and `artifact` pick the ids out by position, the project at 1 and the
 * chapter at 3, so the order of these segments can only change together with them.
 */
function bodyPath(projectId: string, chapterId: string): string {
  return documentPath('app', ['projects', projectId, 'chapters', chapterId, 'body.md'])
}

/** How a model names the text of a chapter, or what else there is of it. */
export const chapterLocator = (
  { name, number, volume }: Omit<ChapterRow, 'id'>,
  kind: DocumentKind = KIND,
): DocumentLocator => ({
  kind,
  name,
  filter: { number, ...(volume !== null && { volume }) },
})

interface ChapterRow {
  id: string
  name: string
  number: number
  volume: string | null
}

/** Finds what a novel has of each chapter: its text and its other documents all go by the chapter's title. */
export function findByChapter(
  kind: DocumentKind,
  pathOf: (projectId: string, chapterId: string) => string,
): DocumentFamily['find'] {
  return (connection, scope, query) => {
    const own = wantedInNovel(connection, scope, query)
    if (!own) return []
    const { projectId, wanted } = own
    // In SQL a name has to equal the title, and `matchesLocator` checks the rest of the locator
    // afterwards. The index is forced only along with that comparison, since SQLite rejects a
    // statement whose `INDEXED BY` index it cannot use.
    const { name } = wanted
    // Left to itself, the database walks through the whole novel to spare itself the sorting.
    const [index, condition] =
      name === undefined ? ['', ''] : ['INDEXED BY idx_chapters_titles', 'AND chapters.title = @name']
    return connection
      .prepare(`${selectChapters(index)} ${condition} ORDER BY ${placeOf('chapters')}`)
      .all({ projectId, name })
      .map((row) => {
        const { id, ...chapter } = row as ChapterRow
        return { path: pathOf(projectId, id), locator: chapterLocator(chapter, kind) }
      })
      .filter(({ locator }) => matchesLocator(locator, wanted))
  }
}

/** The text of a chapter that somebody has looked up already. */
export const chapterDocument = (
  connection: Connection,
  projectId: string,
  chapterId: string,
): DocumentEntry => {
  // The chapter must belong to this project and not lie in the trash. Otherwise no row comes back,
  // and taking it apart throws.
  const select = connection.prepare(`${selectChapters()} AND chapters.id = @chapterId`)
  const { id, ...chapter } = select.get({ projectId, chapterId }) as ChapterRow
  return { path: bodyPath(projectId, id), locator: chapterLocator(chapter) }
}

/** Where the model reads a chapter's text; null when it has all of that before its eyes. Goes by the stored text. */
export function unreadChapter(
  connection: Connection,
  { sessionId }: ToolScope,
  projectId: string,
  chapterId: string,
): DocumentLocator | null {
  const { path, locator } = chapterDocument(connection, projectId, chapterId)
  const stored = statement(connection, `SELECT coalesce(plain_text, '') FROM chapters WHERE id = ?`).pluck()
  const { text, revision } = documentOf(path, { text: proseOf(stored.get(chapterId) as string) })
  const shown = readShownText(connection, sessionId, path)
  // An empty chapter needs no read. For others the text shown must have the same revision and
  // reach to the end: 3000 of 5000 characters still gives the locator.
  return !text || (shown?.revision === revision && shown.until >= text.length) ? null : locator
}

/**
 * The trash check for volumes belongs to the join. In `WHERE` it would drop the chapters of a
 * deleted volume instead of giving them with a null volume. The statement ends within `WHERE`, so
 * callers can add conditions with `AND`.
 */
const selectChapters = (index = '') => `
  SELECT chapters.id, chapters.title AS name, chapters.order_index AS number, volumes.title AS volume
  FROM chapters ${index} LEFT JOIN outline_nodes AS volumes
    ON volumes.id = chapters.volume_id AND volumes.deleted_at IS NULL
  WHERE chapters.project_id = @projectId AND chapters.deleted_at IS NULL`

/** Goes by the stored texts, and counts a chapter in whose text is newer than that. */
function chaptersWith(
  connection: Connection,
  documents: readonly DocumentEntry[],
  isIn: (text: string) => boolean,
): DocumentEntry[] {
  // The stored text is current while `next_local_seq` is one above `checkpoint_seq`: with a
  // checkpoint of 7, 8 is current and 9 lags. A chapter without sync state counts as current.
  const read = statement(
    connection,
    `SELECT plain_text AS text, coalesce(next_local_seq > checkpoint_seq + 1, 0) AS lags
     FROM chapters LEFT JOIN chapter_yjs_sync_state ON chapter_id = id WHERE id = ?`,
  )
  return documents.filter(({ path }) => {
    const { text, lags } = read.get(chapterIdOf(path)) as { text: string | null; lags: number }
    // A lagging chapter passes untested, so the result can hold one that lacks the words. Leaving
    // it out could hide one that has them.
    return lags || isIn(text ?? '')
  })
}

const chapterIdOf = (path: string): string => parseDocumentPath(path).segments[3]!

/** Whose text a path means. A conversation reaches no other novel than its own. */
function chapterOf(scope: ToolScope, path: string): string {
  const [, projectId, , knownId = ''] = parseDocumentPath(path).segments
  // The id found here can differ from the one in the path, because that goes through
  // `presentChapterId` first. Reads and writes therefore use what this returns, not `chapterIdOf`.
  const chapterId = scope.database.read((connection) => {
    if (projectId !== resolveAgentProjectId(connection, scope))
      throw new DocumentError('SCOPE_DENIED', 'Document is outside the current session scope.')
    return connection
      .prepare('SELECT id FROM chapters WHERE id = ? AND project_id = ? AND deleted_at IS NULL')
      .pluck()
      .get(presentChapterId(connection, knownId), projectId) as string | undefined
  })
  if (!chapterId) throw new DocumentError('DOCUMENT_NOT_FOUND', 'Chapter is unavailable in this novel.')
  return chapterId
}

/** Goes by the text: neither a new format nor a letter that was typed and deleted makes it another one. */
const documentOf = (path: string, { text }: Pick<ChapterProse, 'text'>): DocumentText => ({
  text,
  revision: digestOf([path, text]),
})

/** The copy before a run's first text holds what the author had, and is kept longest. */
const hasWrittenBefore = ({ database, runId }: ToolScope, path: string): boolean =>
  database.read((connection) =>
    connection
      .prepare(
        `SELECT 1 FROM ai_assistant_message_parts
         WHERE run_id = ? AND tool_name IN (SELECT value FROM json_each(?))
           AND json_extract(payload_json, '$.result.path') = ?
           AND json_extract(payload_json, '$.result.details.revisionId') IS NOT NULL`,
      )
      .get(runId, JSON.stringify(PROSE_WRITERS), path),
  ) !== undefined

/**
 * `write` returns this next to the word count, so that the result can tell when a text falls
 * short: 4 words of 1000 planned are below the target.
 */
const plannedWords = (connection: Connection, chapterId: string): number =>
  connection
    .prepare('SELECT estimated_word_count FROM chapters WHERE id = ?')
    .pluck()
    .get(chapterId) as number
