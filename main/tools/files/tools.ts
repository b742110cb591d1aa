/*
 * Builds the tools with which a model lists, reads and searches the files attached to a
 * conversation. Each run first gets the files through openFiles, which also checks whether the run
 * may read them, and resolves a given path through findFile. Expected failures come back as
 * objects with a status and a message, so the model can correct its call. Listings, section
 * indexes and matches carry a `read` argument that fits the reading tool, which leads from one
 * call to the next. Offsets count UTF-16 units, and a null next offset means that nothing follows.
 */
import { posix } from 'node:path'
import { z } from 'zod'
import type { SessionAttachment } from '../../../shared/assistant/index.ts'
import { DocumentError, handleScopeId } from '../../assistant/calls/index.ts'
import {
  hasAttachmentDir,
  listSessionAttachments,
  openAttachment,
  type OpenAttachment,
  type ToolScope,
} from '../../assistant/index.ts'
import { warnErrorMetadata } from '../../runtime/index.ts'
import { defineTool, type ToolDefinition, type ToolFactories } from '../catalogue/tool.ts'
import { readAlike } from '../documents/looked-for.ts'
import { toolPorts } from '../ports.ts'
import { type FoundLine, SearchFailedError, type SearchFailure, searchTexts } from './search-program.ts'

export const DEFAULT_CHARS_PER_READ = 8000
export const MAX_CHARS_PER_READ = 16_000
const MAX_MATCHES = 50
const LINES_AROUND_MATCH = 30

const TYPES = ['text', 'epub', 'docx'] as const
type FileType = (typeof TYPES)[number]

/**
 * Goes by the ending alone, in any case: "Book.EPUB" is 'epub', while "notes.md" and a name
 * without an ending are 'text'.
 */
const typeOf = (path: string): FileType =>
  (/\.(epub|docx)$/i.exec(path)?.[1]?.toLowerCase() as FileType | undefined) ?? 'text'

const failed = (message: string) => ({ status: 'error' as const, message })

const NO_FILES =
  'Research uses temporary source imports. Ask the author to attach the original file through the research material importer, then use read_research_source. Ordinary saved attachments cannot be used as research source storage.'

/** Those of the conversation at the root: a subagent reads the files of whoever sent it out. */
async function openFiles({ database, ...scope }: ToolScope) {
  const { runId } = scope
  // Comes before anything is listed, so a run that may not read files doesn't learn their names
  // either. A scope without a run id skips this question.
  if (runId && !database.read((db) => toolPorts.mayReadFiles(db, runId)))
    throw new DocumentError('RESEARCH_FILES', NO_FILES)
  const owner = database.read((db) => handleScopeId(db, scope))
  const files = await listSessionAttachments(database, owner, { isAnswering: true })
  return { files, open: (file: SessionAttachment) => openAttachment(database, owner, file.path) }
}

/** A model may also name a file as its author does, as long as that means one file. */
function findFile(
  files: readonly SessionAttachment[],
  path: string,
): SessionAttachment | 'outside' | undefined {
  // Backslashes are turned first, since posix.normalize takes them for ordinary characters. Then
  // "drafts\..\a.txt" becomes "a.txt", and what still begins with ".." after that leads out of the
  // folder.
  const wanted = posix.normalize(path.replaceAll('\\', '/')).replace(/^\.\//, '')
  if (wanted.startsWith('..') || posix.isAbsolute(wanted)) return 'outside'
  const named = files.filter(({ name }) => name === wanted)
  // An exact path goes before a name. If two files share the name and neither has it as its path,
  // the result is undefined, as for a missing file, rather than a guess between them.
  return files.find((file) => file.path === wanted) ?? (named.length === 1 ? named[0] : undefined)
}

/**
 * True for a missing or empty path and for ".", "/", "./" and their forms with a backslash.
 * Callers rely on it before they use `path!`.
 */
const isFolderItself = (path: string | undefined) => !path || /^\.?[\\/]?$/.test(path)

const listDir = (scope: ToolScope) =>
  defineTool({
    description:
      'List the files of this conversation, oldest first: names, sizes, format types and times. isNew: it came with the latest message.',
    input: z.strictObject({
      query: z.string().min(1).max(300).optional(),
      type: z.enum(TYPES).optional(),
      offset: z.int().min(0).optional(),
      limit: z.int().min(1).max(100).optional(),
      path: z.string().optional().describe('Omit it: there are no subdirectories.'),
    }),
    async run({ query, type, offset = 0, limit = 50, path }) {
      const { files } = await openFiles(scope)
      // There are no folders below the root, so any other path can only end in an error. The
      // answer still tells a file from a name that doesn't exist.
      if (!isFolderItself(path)) {
        const file = findFile(files, path!)
        if (file === 'outside')
          return failed(`Error: Access denied: Path "${path}" escapes the attachments directory.`)
        return file
          ? failed(`Path is not a directory: "${path}"`)
          : { status: 'not_found', message: `Directory does not exist: "${path}"` }
      }
      const wanted = query?.toLocaleLowerCase()
      // Filtering comes before paging: offset, totalFiles and nextOffset all count in the filtered
      // list. A caller has to keep the same query and type from page to page, or entries are
      // skipped or repeated.
      const listed = files.filter(
        (file) =>
          (!wanted || file.path.toLocaleLowerCase().includes(wanted)) &&
          (!type || typeOf(file.path) === type),
      )
      const page = listed.slice(offset, offset + limit)
      // With 120 files listed, offset 50 and limit 50 give 100 as the next offset, and offset 100
      // then gives null. An offset behind the last file gives an empty page and null as well.
      const end = offset + page.length
      return {
        status: 'available',
        nextOffset: end < listed.length ? end : null,
        hasMore: end < listed.length,
        currentPath: '.',
        totalFiles: listed.length,
        files: page.map((file) => ({
          name: file.path,
          read: { path: file.path },
          isDirectory: false,
          size: file.size,
          type: typeOf(file.path),
          modified: new Date(file.modifiedMs).toISOString(),
          isNew: file.isNew,
        })),
      }
    },
  })

/**
 * One flat object serves four ways to read: a text by characters, a text by lines, the index of a
 * book, and one section of a book. The refinement at the end refuses fields that belong to
 * different ways, so that none of them is silently ignored.
 */
const readInput = z
  .strictObject({
    path: z
      .string()
      .min(1)
      .describe('Relative path or name of the file to read (e.g. "novel.txt", "book.epub")'),
    offset: z
      .int()
      .min(0)
      .optional()
      .describe('Character read only: UTF-16 offset, default 0. Omit for line/index reads.'),
    limit: z
      .int()
      .min(1)
      .max(MAX_CHARS_PER_READ)
      .optional()
      .describe(`Text character cap, default ${DEFAULT_CHARS_PER_READ}. Omit for an archive index.`),
    indexOffset: z
      .int()
      .min(0)
      .optional()
      .describe('EPUB/DOCX index only: skip entries. Omit for all text/line reads.'),
    indexLimit: z
      .int()
      .min(1)
      .max(100)
      .optional()
      .describe('EPUB/DOCX index only: maximum entries. Omit for all text/line reads.'),
    startLine: z
      .int()
      .min(1)
      .optional()
      .describe('Text line read only: 1-indexed start. Omit offset and index paging.'),
    lineCount: z
      .int()
      .min(1)
      .max(1000)
      .optional()
      .describe('Number of lines to read starting from startLine'),
    chapter: z
      .union([z.int().min(1), z.string().trim().min(1)])
      .optional()
      .describe('For EPUB/DOCX: section number (1-indexed) or exact original title'),
  })
  .superRefine(({ path, offset, limit, indexOffset, indexLimit, startLine, lineCount, chapter }, context) => {
    // Only the path is known at this point, so the ending has to tell a book from a text.
    const isBook = typeOf(path) !== 'text'
    const isIndex = isBook && chapter === undefined
    const isPaged = indexOffset !== undefined || indexLimit !== undefined
    const isByLine = startLine !== undefined || lineCount !== undefined
    // An index is paged by entries, everything else by characters. For "a.epub" a limit of 100 is
    // refused, but together with chapter 2 it is accepted.
    if (isIndex ? offset !== undefined || limit !== undefined : isPaged)
      context.addIssue(
        'For an EPUB/DOCX index omit offset/limit. For text/line reads omit indexOffset/indexLimit.',
      )
    // A book can't be read by lines, and a text has no chapters. In a text, startLine and offset
    // would name two beginnings; limit may stand beside startLine, since it only caps the length.
    const isMixed = isBook ? isByLine : chapter !== undefined || (isByLine && offset !== undefined)
    if (isMixed || (lineCount !== undefined && startLine === undefined))
      context.addIssue(
        'Text line reads require startLine and may use lineCount/limit. Omit offset and chapter.',
      )
  })

type ReadInput = z.infer<typeof readInput>

const readFile = (scope: ToolScope) =>
  defineTool({
    description:
      'Read a session attachment using the path from list_dir/search_file_content. For text choose offset/limit OR startLine/lineCount; omit indexOffset/indexLimit and chapter. For EPUB/DOCX: omit chapter and offset/limit for an index; copy a returned read argument for section text. Supply only the paging fields for the selected mode.',
    input: readInput,
    async run(input) {
      const { files, open } = await openFiles(scope)
      const file = findFile(files, input.path)
      if (file === 'outside') return failed('Access denied: path escapes the attachments directory.')
      if (!file) return { status: 'not_found', message: `There is no file "${input.path}". Use list_dir.` }
      const text = await open(file)
      const { path } = file
      // From here on the format in the index of the opened file decides, no longer the ending of
      // its path.
      if (text.index.format === 'text') return { path, ...(await readText(text, input)) }
      return input.chapter === undefined
        ? { path, ...listSections(text, path, input) }
        : { path, ...(await readSection(text, input, input.chapter)) }
    },
  })

async function readText(
  text: OpenAttachment,
  { offset, limit = DEFAULT_CHARS_PER_READ, startLine, lineCount }: ReadInput,
) {
  const { characters, lines } = text.index
  // A line number is turned into a character offset at once, so both ways of reading a text share
  // the rest of the code.
  const start = startLine === undefined ? (offset ?? 0) : await text.offsetOfLine(startLine)
  const piece = await readWhole(text, start, Math.min(limit, characters - start))
  // Lines are counted within what the character limit has let through, so the tighter of the two
  // bounds wins. If 10 lines take 600 characters, nextOffset is start + 600: the reading goes on
  // by offset, not by startLine.
  const shown = lineCount === undefined ? piece : firstLines(piece, lineCount)
  const end = start + shown.length
  return {
    status: 'available',
    content: shown,
    offset: start,
    nextOffset: end < characters ? end : null,
    totalCharacters: characters,
    totalLines: lines,
    ...(startLine !== undefined && { startLine }),
  }
}

/** Ends in front of a character that does not fit whole. */
async function readWhole(text: OpenAttachment, offset: number, length: number): Promise<string> {
  const piece = await text.read(offset, length)
  const last = piece.charCodeAt(piece.length - 1)
  // A high surrogate at the end is half a character. If a pair lies at 7999 and 8000, a read of
  // 8000 from the start returns 7999 units, and the next read begins with the whole pair. A piece
  // of one unit is returned even so: cut to nothing, it would leave nextOffset where it was, and a
  // reader would never get on.
  return piece.length > 1 && last >= 0xd800 && last < 0xdc00 ? piece.slice(0, -1) : piece
}

/**
 * Keeps the line end of the last line, so the next read starts at the beginning of a line. For
 * "a\nb\nc" and 2 lines, `end` goes to 2 and then 4, which gives "a\nb\n".
 */
function firstLines(text: string, count: number): string {
  let end = 0
  for (let left = count; left > 0; left--) {
    end = text.indexOf('\n', end) + 1
    // indexOf gave -1: there are fewer line ends left than lines wanted, so the whole text is the
    // answer.
    if (end === 0) return text
  }
  return text.slice(0, end)
}

function listSections(
  { index }: OpenAttachment,
  path: string,
  { indexOffset = 0, indexLimit = 50 }: ReadInput,
) {
  // Numbers are given before the page is cut out, so the first entry at indexOffset 50 is section
  // 51 and its `read` argument leads there.
  const sections = index.sections.map(({ title, length }, at) => ({
    number: at + 1,
    title,
    characters: length,
    read: { path, chapter: at + 1 },
  }))
  const end = indexOffset + indexLimit
  return {
    status: 'available',
    format: index.format,
    totalSections: sections.length,
    sections: sections.slice(indexOffset, end),
    nextIndexOffset: end < sections.length ? end : null,
  }
}

async function readSection(
  text: OpenAttachment,
  { offset = 0, limit = DEFAULT_CHARS_PER_READ }: ReadInput,
  chapter: number | string,
) {
  const { sections } = text.index
  // Collects the number of every section whose title matches, counted from 1. Both sides go
  // through readAlike, so the comparison isn't one of raw strings.
  const titled = sections.flatMap(({ title }, at) =>
    typeof chapter === 'string' && readAlike(title) === readAlike(chapter) ? [at + 1] : [],
  )
  // Some models write numbers as text.
  const numbers = titled.length ? titled : [Number(chapter)]
  // A title goes before a number: "3" finds a section titled "3" first, and section 3 only if
  // there is none. Words that match no title become NaN, which finds no section and ends in
  // chapter_not_found.
  const section = sections[numbers[0]! - 1]
  if (!section)
    return { status: 'chapter_not_found', message: `There is no such section. There are ${sections.length}.` }
  // The numbers go back with the answer, so the model can choose one without asking for the index
  // again.
  if (numbers.length > 1)
    return {
      status: 'chapter_ambiguous',
      message: 'Several sections have this title. Use a number.',
      numbers,
    }
  // The caller's offset counts from the start of the section, while the text is read by its offset
  // in the whole book. The limit is cut to what is left of the section, or the text of the next
  // one would follow. With 500 characters left, a limit of 8000 reads 500.
  const content = await readWhole(text, section.offset + offset, Math.min(limit, section.length - offset))
  const end = offset + content.length
  return {
    status: 'available',
    chapter: numbers[0],
    title: section.title,
    content,
    offset,
    nextOffset: end < section.length ? end : null,
    totalCharacters: section.length,
  }
}

const DOCX_NOTICE =
  'DOCX search covers the main document body and its notes, excluding comments, headers and footers.'

/**
 * As a Record over SearchFailure it doesn't compile until a new reason has its message, too.
 */
const FAILURES: Record<SearchFailure, string> = {
  bad_pattern: 'Invalid search pattern. Check the regular expression and retry.',
  too_much: 'Search exceeded its time or result limit. Narrow the path or query.',
  failed: 'File search failed. Check the pattern and retry.',
}

const searchFiles = (scope: ToolScope) =>
  defineTool({
    description:
      'Search the files of this conversation. Returns up to 50 matching lines with relative paths; EPUB and DOCX matches include section numbers.',
    input: z.strictObject({
      query: z
        .string()
        .min(1)
        .max(200)
        .describe("Literal text, or with isRegex a regular expression in ripgrep's syntax"),
      path: z.string().max(1024).optional().describe('Optional attached file'),
      isRegex: z.boolean().optional(),
      caseInsensitive: z.boolean().optional(),
      format: z.enum(TYPES).optional(),
    }),
    async run({ query, path, isRegex = false, caseInsensitive = true, format }, { signal }) {
      const { files, open } = await openFiles(scope)
      // Undefined stands both for "search everything" and for "no such file"; the second question
      // to isFolderItself below tells them apart.
      const target = isFolderItself(path) ? undefined : findFile(files, path!)
      if (target === 'outside') return failed('Access denied: path escapes the attachments directory.')
      if (!target && !isFolderItself(path))
        return { status: 'not_found', message: 'Target path does not exist' }
      // The format also holds for a file that is named. If the two don't fit, nothing is searched,
      // and the result is an empty list of matches rather than an error.
      const searched = (target ? [target] : files).filter((file) => !format || typeOf(file.path) === format)
      // Notes of the author's first: a whole book could have all the hits.
      const inOrder = [
        ...searched.filter((file) => typeOf(file.path) === 'text'),
        ...searched.filter((file) => typeOf(file.path) !== 'text'),
      ]
      // Keyed by the path of the extracted text, since that is what the search reports, while the
      // model is to see the path of the attachment. A Map keeps the order of insertion, so the
      // order chosen above is also the order of the search.
      const texts = new Map<string, { path: string; text: OpenAttachment }>()
      const skippedFiles: string[] = []
      for (const file of inOrder) {
        // One unreadable file doesn't end the search: the others go on, and the result names it
        // under skippedFiles.
        try {
          const text = await open(file)
          texts.set(text.textPath, { path: file.path, text })
        } catch (error) {
          warnErrorMetadata('[assistant] A file was left out of a search', error, {
            ids: { sessionId: scope.sessionId },
          })
          skippedFiles.push(file.path)
        }
      }
      // With a target there was just this one file to open, so an empty result would wrongly look
      // like "no match".
      if (target && skippedFiles.length) return failed(`"${target.name}" can't be read.`)
      const how = { query, isRegex, ignoresCase: caseInsensitive }
      try {
        // One more than is shown is asked for, only to learn whether there are more: 51 found
        // lines give 50 matches and truncated, exactly 50 give no such sign.
        const found = await searchTexts([...texts.keys()], how, { most: MAX_MATCHES + 1, signal })
        const matches = found.slice(0, MAX_MATCHES).map((line) => matchOf(line, texts.get(line.path)!))
        // skippedFiles is there only if a file was left out. The notice about DOCX depends on what
        // was opened, not on the hits, because it matters just as much when nothing was found.
        return {
          status: 'available',
          totalMatches: matches.length,
          truncated: found.length > MAX_MATCHES,
          matches,
          ...(skippedFiles.length && { skippedFiles }),
          ...([...texts.values()].some(({ text }) => text.index.format === 'docx') && {
            extractionNotice: DOCX_NOTICE,
          }),
        }
      } catch (error) {
        // Only the known reasons become an answer for the model; any other error goes on to the
        // caller.
        if (error instanceof SearchFailedError) return failed(FAILURES[error.reason])
        throw error
      }
    },
  })

function matchOf({ line, excerpt }: FoundLine, { path, text }: { path: string; text: OpenAttachment }) {
  const { format, sections } = text.index
  const at = sections.findLastIndex((section) => section.line - 1 <= line)
  const section = sections[at]
  return {
    path,
    line,
    content: excerpt,
    ...(format === 'text' || !section
      ? { read: { path, startLine: line, lineCount: LINES_AROUND_MATCH } }
      : { chapterIndex: at + 1, title: section.title, read: { path, chapter: at + 1 } }),
  }
}

/** A helper has few requests and carries its tools in each: without a file these say nothing. */
const whereFilesAre =
  (tool: (scope: ToolScope) => ToolDefinition) =>
  (scope: ToolScope): ToolDefinition | null =>
    scope.role === 'author' || hasAttachmentDir(scope.database.read((db) => handleScopeId(db, scope)))
      ? tool(scope)
      : null

/**
 * Each factory gives null instead of a tool when the role isn't 'author' and the conversation has
 * no attachment folder. This is decided when the tool is built for a scope, not when it runs.
 */
export const fileTools: ToolFactories = {
  read_file: whereFilesAre(readFile),
  list_dir: whereFilesAre(listDir),
  search_file_content: whereFilesAre(searchFiles),
}
