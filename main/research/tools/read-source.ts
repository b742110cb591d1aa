/*
 * Lets a model read a book by index and then by chapter, in pages. A call first settles on one
 * book among those that the conversation may read, then on a chapter, or on the index if no
 * chapter is asked for. Reading a chapter also remembers its text for the session and, in a main
 * research scope, may begin a research task and record the span read. Where a choice is not
 * unique, the error carries candidates whose arguments can be copied into the next call.
 */
import { z } from 'zod'
import { chapterNumbers, type ReferenceSource } from '../../../shared/research/index.ts'
import { DocumentError, enqueueToolObservation } from '../../assistant/calls/index.ts'
import type { ToolScope } from '../../assistant/index.ts'
import { readRunTurnContext, type ToolInstance } from '../../assistant/record/index.ts'
import type { Connection } from '../../runtime/index.ts'
import { defineTool } from '../../tools/index.ts'
import { getReferenceSource, readReferencePassage } from '../books/index.ts'
import { NO_ROOM, OVERLAP, rememberReadText } from '../material/index.ts'
import {
  beginResearchWorkspace,
  isMainResearchScope,
  listTasks,
  recordResearchReadSpan,
} from '../tasks/index.ts'

/**
 * Length of a page of text when no limit is given; MAX_CHARS is the most that can be asked for.
 */
const USUAL_CHARS = 6000
const MAX_CHARS = 20_000

const count = z.int().min(0)
const input = z
  .strictObject({
    name: z.string().min(1).max(200),
    filter: z
      .strictObject({
        author: z.string().max(80).optional(),
        createdAt: count.optional(),
        number: z.int().min(1).optional().describe('As in the book'),
        place: z.int().min(1).optional().describe('Of what has no number'),
      })
      .optional(),
    chapter: z.string().max(300).optional().describe('Exact chapter title'),
    offset: count.optional(),
    limit: z.int().min(1).max(MAX_CHARS).optional(),
    indexOffset: count.optional(),
    indexLimit: z.int().min(1).max(100).optional(),
  })
  .superRefine(({ chapter, filter, offset, limit, indexOffset, indexLimit }, context) => {
    // A chapter title, a number or a place makes this a request for text, just as in
    // chooseChapter. The two must agree, or paging arguments would be accepted for one kind of
    // page and ignored by the other.
    const isText = chapter !== undefined || filter?.number !== undefined || filter?.place !== undefined
    if (isText && (indexOffset !== undefined || indexLimit !== undefined)) {
      context.addIssue('Text uses offset/limit. Omit indexOffset/indexLimit.')
    }
    // For example, a name with offset 6000 but no chapter is refused, instead of returning the
    // index from its start.
    if (!isText && (offset !== undefined || limit !== undefined)) {
      context.addIssue(
        'For the index omit offset/limit. For text copy a chapter read argument from the index.',
      )
    }
  })

type Input = z.infer<typeof input>

export const readResearchSource = (scope: ToolScope) =>
  defineTool({
    description:
      'Read a book that the author references, or that this conversation takes or has taken apart, by exact title. For the index omit chapter, filter.number, offset and limit. Copy a chapter read argument from the index for text, then use offset/limit to page it. Index pages use indexOffset/indexLimit. Never substitutes another edition.',
    input,
    run(given, { call }) {
      const source = scope.database.read((connection) => chooseSource(connection, scope, given))
      const chapter = chooseChapter(source, given)
      return chapter ? readChapter(scope, source, chapter, given, call) : readIndex(source, given)
    },
  })

/**
 * Outside a run, or where its context has no references, this is an empty list.
 */
const listNamed = (connection: Connection, { runId }: ToolScope): string[] =>
  ((runId && readRunTurnContext(connection, runId)?.references) || []).flatMap((reference) =>
    reference.type === 'research_source' ? reference.revisionId : [],
  )

/** Books that the message names, and those that the conversation has taken apart or is still at work on: "go on" names none. */
function chooseSource(connection: Connection, scope: ToolScope, { name, filter }: Input): ReferenceSource {
  const { sessionId } = scope
  const named = listNamed(connection, scope)
  // In other scopes, only the books that the message names can be read.
  const read = isMainResearchScope(scope)
    ? listTasks(connection, sessionId).flatMap(({ revisionId }) => revisionId ?? [])
    : []
  // A book can be both named and taken apart. Without the set it would match twice below and be
  // refused as ambiguous.
  const sources = [...new Set([...named, ...read])]
    .flatMap((revisionId) => getReferenceSource(connection, revisionId) ?? [])
    .filter(({ deletionPending }) => !deletionPending)
  // The title must match in full, apart from spaces around the given name. Author and creation
  // time are compared only if given, and tell apart editions of the same title.
  const matching = sources.filter(
    ({ title, bookAuthor, createdAt }) =>
      title === name.trim() &&
      (filter?.author === undefined || filter.author === bookAuthor) &&
      (filter?.createdAt === undefined || filter.createdAt === createdAt),
  )
  // Exactly one or none: two editions with the same title and no filter end in the error, whose
  // candidates carry the createdAt that separates them.
  if (matching.length === 1) return matching[0]!
  throw new DocumentError(
    'CHOOSE_SOURCE',
    sources.length > 0
      ? 'Choose one fixed source referenced by this turn; unavailable sources cannot be substituted.'
      : 'No book is referenced. Ask the author to begin a new conversation about all novels, type /deconstruct there and drop the book into the message box.',
    { modelView: { candidates: sources.map((source) => readArgumentsOf(source)) } },
  )
}

/** Whoever looks into a book again after its report begins no other one, unless the message names the book. */
function isForReport(connection: Connection, scope: ToolScope, { revisionId }: ReferenceSource): boolean {
  // With no task yet, or one unfinished, reading counts toward a report. Once all tasks on this
  // book are finished, it does so only if the message names the book.
  const tasks = listTasks(connection, scope.sessionId).filter((task) => task.revisionId === revisionId)
  return (
    tasks.length === 0 ||
    tasks.some(({ isFinished }) => !isFinished) ||
    listNamed(connection, scope).includes(revisionId)
  )
}

/**
 * An empty author is left out, so the filter doesn't test it; createdAt is kept, as it can
 * separate equal titles.
 */
const readArgumentsOf = ({ title, bookAuthor, createdAt }: ReferenceSource) => ({
  name: title,
  filter: { ...(bookAuthor && { author: bookAuthor }), createdAt },
})

type Chapter = ReferenceSource['chapters'][number]

function chooseChapter(
  { chapters, title }: ReferenceSource,
  { chapter, filter }: Input,
): Chapter | undefined {
  const { number, place } = filter ?? {}
  // Undefined stands for the index, so a chapter that can't be found must throw rather than return
  // it.
  if (chapter === undefined && number === undefined && place === undefined) return undefined
  const numberOf = chapterNumbers(chapters)
  // Ordinals count from 0 and places from 1: the chapter with ordinal 4 has place 5. Its number
  // comes from chapterNumbers and may differ from both.
  const isThere = ({ ordinal }: Chapter) =>
    (number === undefined || numberOf(ordinal) === number) && (place === undefined || ordinal + 1 === place)
  const matching = chapters.filter((one) => (chapter === undefined || one.title === chapter) && isThere(one))
  if (matching.length === 1) return matching[0]
  // Several matches are offered as they are. With none, the title is dropped and the number or
  // place alone decides; if neither was given, that means the first ten chapters of the book.
  const near = matching.length > 0 ? matching : chapters.filter(isThere)
  throw new DocumentError('CHOOSE_CHAPTER', 'Choose a chapter by its original title and number.', {
    modelView: {
      totalChapters: chapters.length,
      candidates: near.slice(0, 10).map((one) => ({ name: title, filter: placeOf(one, numberOf) })),
    },
  })
}

/** By what a chapter is asked for: its number, or its place where it has none. */
function placeOf({ ordinal }: Chapter, numberOf: ReturnType<typeof chapterNumbers>) {
  // A chapter without a number, such as one for which chapterNumbers gives null, can still be
  // asked for by its place.
  const number = numberOf(ordinal)
  return number === null ? { place: ordinal + 1 } : { number }
}

function readIndex(source: ReferenceSource, { filter, indexOffset = 0, indexLimit = 30 }: Input) {
  const { title, bookAuthor, chapters } = source
  const page = chapters.slice(indexOffset, indexOffset + indexLimit)
  // Counts what was really returned: with 45 chapters, offset 30 and limit 30 the page has 15, end
  // is 45 and nextOffset is null. An offset past the end gives an empty page and null too.
  const end = indexOffset + page.length
  // Numbers are worked out from the whole book, not from the page, so that a chapter has the same
  // number here as in chooseChapter.
  const numberOf = chapterNumbers(chapters)
  return {
    status: 'available',
    name: title,
    author: bookAuthor,
    totalChapters: chapters.length,
    chapters: page.map((chapter) => ({
      title: chapter.title,
      characters: chapter.charCount,
      read: { name: title, filter: { ...filter, ...placeOf(chapter, numberOf) } },
    })),
    nextOffset: end < chapters.length ? end : null,
    hasMore: end < chapters.length,
  }
}

async function readChapter(
  scope: ToolScope,
  source: ReferenceSource,
  chapter: Chapter,
  { offset = 0, limit = USUAL_CHARS }: Input,
  call: ToolInstance,
) {
  const { sessionId } = scope
  const { runId } = call
  const place = { revisionId: source.revisionId, chapterId: chapter.id, runId }
  // Reading, remembering and recording form one queued step, and its result is awaited before any
  // text goes back to the model.
  const passage = await enqueueToolObservation(scope, (connection) => {
    const read = readReferencePassage(connection, { ...place, start: offset, length: limit })
    if (!read) return null
    const { start, end, text } = read
    // A second passage around the start of the page, reaching OVERLAP characters to each side, so
    // that words running across the border between two pages are also remembered in one piece. The
    // first page has no such border.
    const seam =
      start > 0 &&
      readReferencePassage(connection, { ...place, start: Math.max(0, start - OVERLAP), length: 2 * OVERLAP })
    const titles = [source.title, chapter.title]
    const remember = (words: string) => rememberReadText({ sessionId, runId }, words, titles)
    // Text that can't be remembered is not handed out: the error comes before the span is recorded
    // and before anything is returned.
    if (!remember(text) || (seam && !remember(seam.text))) {
      throw new DocumentError(NO_ROOM.code, NO_ROOM.message)
    }
    // An empty passage begins no task, and neither does looking again into a book whose report is
    // finished.
    if (isMainResearchScope(scope) && text && isForReport(connection, scope, source)) {
      const begun = { source: { kind: 'local', revisionId: source.revisionId } as const }
      // Must come before the span is recorded, since it supplies the authority under which that is
      // done.
      const { authority } = beginResearchWorkspace(connection, scope, begun)
      recordResearchReadSpan(connection, authority, { chapterId: chapter.id, start, end, text }, call)
    }
    return read
  })
  if (!passage) {
    return {
      status: 'unavailable',
      next: 'The text of this book is no longer in memory. Ask the author to select the same file again; what was saved is still there.',
    }
  }
  // Start and end are those of the passage actually read, not the ones asked for, so nextOffset
  // continues exactly where this text stops.
  const { start, end, totalChars, text } = passage
  return {
    status: 'available',
    name: source.title,
    chapter: chapter.title,
    ...placeOf(chapter, chapterNumbers(source.chapters)),
    offset: start,
    end,
    totalChars,
    nextOffset: end < totalChars ? end : null,
    hasMore: end < totalChars,
    content: text,
  }
}
