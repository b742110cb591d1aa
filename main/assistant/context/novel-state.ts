/*
 * Builds the part of a request that changes as the novel is written: memory, where the writing
 * stands, the plotlines that are running and the proposals that wait. Chapters are read here
 * through one shared query, while plotlines and proposals come from the story module. Objects are
 * named by handles from the shared scope, made while each line is put together. A builder without
 * news gives an empty string and drops out, but the frontier always has its header and a count.
 */
import { getProjectOpenState, MAY_HOLD_WORDS, placeOf } from '../../novel/index.ts'
import { assistantRuntimeCopy, fillCopy, inBrackets } from '../../prompts/index.ts'
import { type Connection, type NarrativeLanguage, statement } from '../../runtime/index.ts'
import {
  getWritingFrontierOrder,
  listPendingPlotlineProposals,
  listPlotlinesWithEffectState,
  resolveFrontierChapter,
} from '../../story/index.ts'
import { type HandleScope, mentionObject } from '../calls/index.ts'
import { buildProjectMemoryContext } from './memory-context.ts'

/**
 * With eight proposals each gets a line; with nine only their number is told.
 */
const MAX_LISTED_PLOTLINE_PROPOSALS = 8

/** What of the novel moves on while it is written. It runs in a write, for the handles. */
export function buildAssistantProjectWorkState(
  connection: Connection,
  scope: HandleScope,
  projectId: string,
  language: NarrativeLanguage,
): string {
  // The context that stays the same for a turn asks the same memory builder with anchored false,
  // so the two calls divide the memory between them.
  return [
    buildProjectMemoryContext(connection, scope, projectId, language, { anchored: true }),
    buildWritingFrontierContext(connection, scope, projectId, language),
    buildPlotlineOverview(connection, scope, projectId, language),
    buildPlotlineProposalNotice(connection, projectId, language),
  ]
    .filter(Boolean)
    .join('\n')
}

interface ChapterRow {
  id: string
  index: number
  title: string
  /** Null while its text is on its way from another computer. */
  words: number | null
  summary: string
}

/**
 * It ends in its conditions, so that callers can append more with AND, then an order. Deleted
 * chapters are left out here, for everything built on it.
 */
const CHAPTERS = `
  SELECT id, order_index AS "index", title, iif(text_hash IS NULL, NULL, word_count) AS words,
    coalesce(outline_summary, '') AS summary
  FROM chapters WHERE project_id = @projectId AND deleted_at IS NULL`

/** Also one between chapters that are written. */
const UNWRITTEN = `NOT ${MAY_HOLD_WORDS}`

function buildWritingFrontierContext(
  connection: Connection,
  scope: HandleScope,
  projectId: string,
  language: NarrativeLanguage,
): string {
  const copy = assistantRuntimeCopy[language]
  // The fragment becomes part of the SQL, so values must go in as parameters. LIMIT stands behind
  // it because it may bring its own ORDER BY.
  const chapter = (which: string, id: string | null = null) =>
    statement(connection, `${CHAPTERS} AND ${which} LIMIT 1`).get({ projectId, id }) as ChapterRow | undefined
  // An id whose chapter is deleted or belongs to another novel gives undefined, just like no id.
  const byId = (id: string | null | undefined) => (id ? chapter('id = @id', id) : undefined)
  const written = byId(resolveFrontierChapter(connection, projectId)?.id)
  const open = byId(getProjectOpenState(connection, projectId)?.lastOpenChapterId)
  // One that nobody has planned yet comes next only where no other is left.
  const next = chapter(
    `${UNWRITTEN} ORDER BY trim(coalesce(outline_summary, '')) = '', ${placeOf('chapters')}`,
  )
  // It has the same condition as the next chapter, which is therefore counted too: with three
  // unwritten, one is named and the count says 3.
  const unwritten = statement(connection, `SELECT count(*) FROM (${CHAPTERS} AND ${UNWRITTEN})`)
    .pluck()
    .get({ projectId }) as number
  const named = (label: string, { id, index, title }: ChapterRow) =>
    fillCopy(label, { index, title, ref: mentionObject(connection, scope, 'chapter', id) })
  // Zero words are told; only an unknown length is left out.
  const withLength = (label: string, told: ChapterRow) =>
    named(label, told) +
    (told.words === null ? '' : fillCopy(copy.chapterLengthSuffix, { words: told.words }))
  const summary = next?.summary.trim()
  // A chapter that is both the latest written and the last opened appears under both labels.
  return [
    copy.frontierHeader,
    written ? withLength(copy.latestWrittenLabel, written) : copy.noWrittenChapters,
    ...(open ? [withLength(copy.activeChapterLabel, open)] : []),
    ...(next ? [named(copy.nextOutlineLabel, next) + (summary ? inBrackets(language, summary) : '')] : []),
    fillCopy(copy.futureOutlineLabel, { count: unwritten }),
  ].join('\n')
}

function buildPlotlineOverview(
  connection: Connection,
  scope: HandleScope,
  projectId: string,
  language: NarrativeLanguage,
): string {
  const copy = assistantRuntimeCopy[language]
  const frontier = getWritingFrontierOrder(connection, projectId)
  // Filtered before the lines are built, so that plotlines which are over get no handle here.
  const running = listPlotlinesWithEffectState(connection, projectId, frontier).filter(
    ({ lifecycleStatus }) => lifecycleStatus === 'active' || lifecycleStatus === 'planned',
  )
  const lines = running.map(({ id, name, lifecycleStatus: status, currentState, intentSummary }) => {
    // A state of mere spaces counts as none, which ?? would let through: "  " with the intent
    // "Find the letter" shows the intent.
    const state = currentState?.trim() || intentSummary?.trim() || '—'
    return fillCopy(copy.plotlineItemLabel, {
      name: `${mentionObject(connection, scope, 'plotline', id)} ${name}`,
      status,
      state,
    })
  })
  return lines.length > 0 ? [copy.plotlinesHeader, ...lines].join('\n') : ''
}

function buildPlotlineProposalNotice(
  connection: Connection,
  projectId: string,
  language: NarrativeLanguage,
): string {
  const copy = assistantRuntimeCopy[language]
  const names = listPendingPlotlineProposals(connection, projectId)
  // Without this the header would stand there with nothing under it.
  if (names.length === 0) return ''
  if (names.length > MAX_LISTED_PLOTLINE_PROPOSALS)
    return fillCopy(copy.plotlineProposalCountLabel, { count: names.length })
  const lines = names.map((name) => fillCopy(copy.plotlineProposalItemLabel, { name }))
  return [copy.plotlineProposalsHeader, ...lines].join('\n')
}
