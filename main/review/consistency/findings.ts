/*
 * Stores the issues that reviews find in a chapter and the status the author gives them. A review
 * enters through recordChapterFindings, which skips an input already scanned, places the quotes in
 * the chapter's text, matches them with the known issues, and then updates, creates or tombstones
 * rows. The readers share one set of columns and one condition for what is live, and turn rows
 * into findings through fromRow. Changes to findings are also recorded in the sync outbox, so a
 * new way of writing them has to do the same.
 */
import { isRecord, parsedJson } from '../../../shared/json.ts'
import {
  type ChapterFindingSummary,
  type ConsistencyFinding,
  FINDING_TYPES,
  type FindingStatus,
} from '../../../shared/review/index.ts'
import { refusal } from '../../ipc/index.ts'
import type { ChapterReview, ProposedFinding } from '../../novel/index.ts'
import { type Connection, type Env, statement, systemEnv } from '../../runtime/index.ts'
import { findChapterAnchorRow } from '../../story/index.ts'
import { recordEntityCreate, recordEntityUpdate, tombstoneEntity } from '../../sync/outbox/index.ts'
import { AnchorText, findPassage } from '../../tools/index.ts'

// What reviews have found in chapters, and what the author has said of it.

const MAX_FINDINGS_PER_REVIEW = 12

/**
 * Expects the table under the alias findings. A missing severity is read as 2, and sorting by the
 * severity alias uses that value too.
 */
const COLUMNS = `
  findings.id, findings.project_id AS projectId, findings.chapter_id AS chapterId,
  findings.chapter_content_hash AS chapterContentHash, findings.type, coalesce(findings.severity, 2) AS severity,
  findings.quote, findings.evidence_json AS evidence, findings.suggestion, findings.status,
  findings.created_at AS createdAt, findings.updated_at AS updatedAt`

/**
 * Ends inside a WHERE clause, so callers go on with AND. The join hides the issues of a deleted
 * chapter without touching their own rows.
 */
const LIVE_FINDINGS = `
  FROM consistency_findings findings
  JOIN chapters ON chapters.id = findings.chapter_id AND chapters.deleted_at IS NULL
  WHERE findings.deleted_at IS NULL`

type FindingRow = Omit<ConsistencyFinding, 'evidence'> & { evidence: string | null }

/**
 * Evidence is stored as JSON text. Text that does not hold a record is kept whole as the note, and
 * a field of the wrong type falls back by itself: {"chapterId": 5} gives a null chapterId and an
 * empty note.
 */
function fromRow({ evidence, ...row }: FindingRow): ConsistencyFinding {
  if (!evidence) return { ...row, evidence: null }
  const stored = parsedJson(evidence)
  const { chapterId, note } = isRecord(stored) ? stored : { note: evidence }
  return {
    ...row,
    evidence: {
      chapterId: typeof chapterId === 'string' ? chapterId : null,
      note: typeof note === 'string' ? note : '',
    },
  }
}

/** The open ones, heaviest first. */
export const listChapterFindings = (connection: Connection, chapterId: string): ConsistencyFinding[] =>
  (
    statement(
      connection,
      `SELECT ${COLUMNS} ${LIVE_FINDINGS} AND findings.chapter_id = ? AND findings.status = 'open'
       ORDER BY severity DESC, findings.created_at, findings.rowid`,
    ).all(chapterId) as FindingRow[]
  ).map(fromRow)

/**
 * The innermost max runs over the group, and the outer max and min hold the result between 1 and
 * 3: severities NULL and 1 give 2, and a stored 7 gives 3. A chapter without open issues has no
 * row.
 */
export const listProjectFindingSummaries = (
  connection: Connection,
  projectId: string,
): ChapterFindingSummary[] =>
  statement(
    connection,
    `SELECT findings.chapter_id AS chapterId, count(*) AS openCount,
       min(max(max(coalesce(findings.severity, 2)), 1), 3) AS maxSeverity
     ${LIVE_FINDINGS} AND findings.project_id = ? AND findings.status = 'open'
     GROUP BY findings.chapter_id`,
  ).all(projectId) as ChapterFindingSummary[]

/**
 * Leaves one chapter out of the count. An aggregate without groups still returns a row, so the
 * answer is 0 and not undefined when nothing matches.
 */
export const countOpenFindings = (connection: Connection, projectId: string, exceptChapterId: string) =>
  statement(
    connection,
    `SELECT count(*) ${LIVE_FINDINGS} AND findings.project_id = ? AND findings.chapter_id <> ?
       AND findings.status = 'open'`,
  )
    .pluck()
    .get(projectId, exceptChapterId) as number

/** What the author has meant so, up to a chapter and in the order of the book. */
export const listIntentionalExceptionsUpTo = (
  connection: Connection,
  projectId: string,
  maxOrderIndex: number,
): (ConsistencyFinding & { originChapterOrder: number })[] =>
  (
    statement(
      connection,
      `SELECT ${COLUMNS}, chapters.order_index AS originChapterOrder
       ${LIVE_FINDINGS} AND findings.project_id = ? AND findings.status = 'intentional'
         AND chapters.order_index <= ?
       ORDER BY chapters.order_index, findings.created_at, findings.id`,
    ).all(projectId, maxOrderIndex) as (FindingRow & { originChapterOrder: number })[]
  ).map(({ originChapterOrder, ...row }) => ({ ...fromRow(row), originChapterOrder }))

/**
 * Sets any status from any other; the transitions are not checked here. The row is read back
 * without the chapter join, so an issue can be returned even if its chapter is deleted.
 */
export function updateFindingStatus(
  connection: Connection,
  findingId: string,
  status: FindingStatus,
  env: Env = systemEnv,
): ConsistencyFinding {
  const { changes } = statement(
    connection,
    'UPDATE consistency_findings SET status = ?, updated_at = ? WHERE id = ? AND deleted_at IS NULL',
  ).run(status, env.now(), findingId.trim())
  // SQLite counts the rows that matched, even if their values stay the same. Setting the status an
  // issue already has therefore passes, and zero means an unknown or deleted id.
  if (changes === 0) throw refusal('gone', '目标一致性问题不存在。')
  recordEntityUpdate(connection, 'consistency_findings', findingId.trim(), env)
  const row = statement(connection, `SELECT ${COLUMNS} FROM consistency_findings findings WHERE id = ?`)
  return fromRow(row.get(findingId.trim()) as FindingRow)
}

/**
 * Rewriting its words resolves an issue. Where the chapter is again what was reviewed, letter by letter, they stand in it as
 * before.
 */
const listReturnedFindings = (
  connection: Connection,
  chapterId: string,
  chapterContentHash: string,
): string[] =>
  statement(
    connection,
    `SELECT id FROM consistency_findings
     WHERE chapter_id = ? AND chapter_content_hash = ? AND status = 'resolved' AND deleted_at IS NULL`,
  )
    .pluck()
    .all(chapterId, chapterContentHash) as string[]

/**
 * Asks the same question as reopenReturnedFindings, but changes nothing.
 */
export const hasReturnedFindings = (...chapter: Parameters<typeof listReturnedFindings>): boolean =>
  listReturnedFindings(...chapter).length > 0

/** Answers whether there were any. */
export function reopenReturnedFindings(
  connection: Connection,
  chapterId: string,
  chapterContentHash: string,
  env: Env = systemEnv,
): boolean {
  // The ids are collected before the loop, because reopening an issue takes it out of this query.
  const returned = listReturnedFindings(connection, chapterId, chapterContentHash)
  for (const id of returned) updateFindingStatus(connection, id, 'open', env)
  return returned.length > 0
}

/**
 * A scan is known by chapter and input hash together. The chapter id is compared as given, so
 * callers trim it first.
 */
export const hasScannedInput = (
  connection: Connection,
  chapterId: string,
  reviewInputHash: string,
): boolean =>
  statement(connection, 'SELECT 1 FROM consistency_scans WHERE chapter_id = ? AND review_input_hash = ?').get(
    chapterId,
    reviewInputHash,
  ) !== undefined

/**
 * Puts what a review has found in the place of what earlier ones had. An issue that recurs stays the same one, and what the
 * author has dismissed or meant so does not come back.
 */
export function recordChapterFindings(
  connection: Connection,
  review: ChapterReview,
  env: Env = systemEnv,
): ConsistencyFinding[] {
  const chapterId = review.chapterId.trim()
  // Recording the same input twice has no effect the second time, even if other findings come with
  // it; the open issues are returned either way.
  if (!hasScannedInput(connection, chapterId, review.reviewInputHash)) {
    // The scan is noted after the findings are replaced. If replacing throws, the input does not
    // count as scanned and can be recorded again.
    replaceOpenFindings(connection, { ...review, chapterId, projectId: review.projectId.trim() }, env)
    statement(
      connection,
      'INSERT OR REPLACE INTO consistency_scans (chapter_id, review_input_hash, scanned_at) VALUES (?, ?, ?)',
    ).run(chapterId, review.reviewInputHash, env.now())
  }
  return listChapterFindings(connection, chapterId)
}

function replaceOpenFindings(connection: Connection, review: ChapterReview, env: Env): void {
  const { projectId, chapterId, chapterContentHash } = review
  // Has to come before the query below, which leaves out resolved issues. Reopened ones then take
  // part in the matching; otherwise a recurring issue would get a second row beside its resolved
  // one.
  reopenReturnedFindings(connection, chapterId, chapterContentHash, env)
  const known = statement(
    connection,
    `SELECT id, type, quote, status FROM consistency_findings
     WHERE chapter_id = ? AND deleted_at IS NULL AND status <> 'resolved' ORDER BY created_at, id`,
  ).all(chapterId) as Pick<ConsistencyFinding, 'id' | 'type' | 'quote' | 'status'>[]
  // Holds the open issues that this review has not yet found again. What is left after the loop is
  // tombstoned.
  const open = new Set(known.filter(({ status }) => status === 'open'))
  const decided = known.filter(({ status }) => status !== 'open')
  for (const finding of sanitizeProposedFindings(connection, review)) {
    // The type has to match too, so the same words can carry one issue of each type.
    const isSame = (other: Pick<ConsistencyFinding, 'type' | 'quote'>) =>
      other.type === finding.type && isSameQuote(other.quote, finding.quote)
    // Decided issues are compared first. An open issue with the same words is then not claimed,
    // and goes with the leftovers.
    if (decided.some(isSame)) continue
    const recurring = [...open].find(isSame)
    // Taken out so that one row serves at most one finding of this review.
    if (recurring) open.delete(recurring)
    const id = recurring?.id ?? env.uuid()
    // For a recurring issue the id conflicts and the update part runs. It leaves created_at alone,
    // so the issue keeps its age in the listing, and also the status, which is already open.
    statement(
      connection,
      `INSERT INTO consistency_findings (
         id, project_id, chapter_id, chapter_content_hash, type, severity, quote, evidence_json, suggestion,
         status, created_at, updated_at
       ) VALUES (
         @id, @projectId, @chapterId, @chapterContentHash, @type, @severity, @quote, @evidence, @suggestion,
         'open', @now, @now
       ) ON CONFLICT (id) DO UPDATE SET
         chapter_content_hash = @chapterContentHash, severity = @severity, quote = @quote,
         evidence_json = @evidence, suggestion = @suggestion, updated_at = @now`,
    ).run({
      id,
      projectId,
      chapterId,
      chapterContentHash,
      type: finding.type,
      severity: finding.severity,
      quote: finding.quote,
      evidence: JSON.stringify(finding.evidence),
      suggestion: finding.suggestion || null,
      now: env.now(),
    })
    const record = recurring ? recordEntityUpdate : recordEntityCreate
    record(connection, 'consistency_findings', id, env)
  }
  // An empty review clears every open issue here, while dismissed and intentional ones stay for
  // later matching.
  for (const { id } of open) tombstoneEntity(connection, 'consistency_findings', id, env)
}

/** Models cut the signs around their quotes a little differently each time. */
const withoutOuterSigns = (quote: string): string =>
  quote.replace(/^[^\p{L}\p{M}\p{N}]+|[^\p{L}\p{M}\p{N}]+$/gu, '') || quote

/** Whether they are the same words, and not merely some of them. */
function isSameQuote(one: string, other: string): boolean {
  // The match has to cover the whole of the first quote. Looking for “Wren” in “said Wren” starts
  // at 5 and fails; the other way round, the longer quote is not found at all.
  const whole = withoutOuterSigns(one)
  const found = findPassage(new AnchorText(whole), withoutOuterSigns(other))
  return found?.start === 0 && found.end === whole.length
}

/** What can be shown of these: in the chapter's own words, and with a source that comes before it. */
function sanitizeProposedFindings(
  connection: Connection,
  { projectId, chapterText, reviewedChapterOrder, findings }: ChapterReview,
): ProposedFinding[] {
  // Each id is looked up once per review. A rejected source is cached as null, which is why the
  // check below is for undefined.
  const sources = new Map<string, string | null>()
  const sourceOf = (given: string | null): string | null => {
    const id = given?.trim()
    if (!id) return null
    let source = sources.get(id)
    if (source === undefined) {
      const anchor = findChapterAnchorRow(connection, projectId, id)
      // An id that is not found for this project, or whose chapter comes later, becomes null: with
      // a reviewed order of 2, a chapter of order 3 is dropped. The finding itself stays.
      source = anchor && anchor.orderIndex <= reviewedChapterOrder ? id : null
      sources.set(id, source)
    }
    return source
  }
  return placeFindings(chapterText, findings).map(({ evidence, suggestion, ...finding }) => ({
    ...finding,
    evidence: { chapterId: sourceOf(evidence.chapterId), note: evidence.note.trim() },
    suggestion: suggestion.trim(),
  }))
}

/**
 * Those whose quotes stand in the chapter, with the chapter's own words. Models change blanks and signs when they quote.
 * Marks lie in one paragraph: of a quote that covers several the longest part is kept.
 */
export function placeFindings(chapterText: string, findings: readonly ProposedFinding[]): ProposedFinding[] {
  const source = new AnchorText(chapterText)
  const placed = new Map<string, ProposedFinding>()
  for (const finding of findings) {
    // Counts the findings that were placed, so those that cannot be found use up none of the
    // twelve places.
    if (placed.size === MAX_FINDINGS_PER_REVIEW) break
    const found = FINDING_TYPES.includes(finding.type) && findPassage(source, finding.quote.trim())
    if (!found) continue
    const parts = chapterText.slice(found.start, found.end).split('\n')
    // Of “for me.”” and “老陈说：「我——回来了。」”, with 8 and 13 characters, the second is kept. On equal
    // length the first part stays.
    const quote = parts
      .map((part) => part.trim())
      .reduce((longest, part) => (part.length > longest.length ? part : longest))
    // Built from the chapter's words, so two differently cut quotes that land on the same passage
    // are one finding, and the first proposed wins.
    const key = `${finding.type}\0${quote}`
    if (quote && !placed.has(key)) placed.set(key, { ...finding, quote })
  }
  return [...placed.values()]
}
