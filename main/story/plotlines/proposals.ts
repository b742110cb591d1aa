import { createHash } from 'node:crypto'
import {
  MAX_PLOTLINE_MEANING_CHARS,
  MAX_PLOTLINE_STATE_CHARS,
  MAX_PLOTLINE_SUPPORTING_QUOTE_CHARS,
  type PlotlineProposal,
  type ProposalDecision,
} from '../../../shared/story/index.ts'
import { cutText } from '../../../shared/text/index.ts'
import { requireText } from '../../novel/index.ts'
import {
  type Connection,
  type Env,
  noteChange,
  runInTransaction,
  statement,
  systemEnv,
} from '../../runtime/index.ts'
import { requireSourceChapter } from '../facts/index.ts'
import { comparableName } from '../names.ts'
import { listChapterPlotlineEffects, recordPlotlineEffect } from './effects.ts'
import { createPlotline } from './plotlines.ts'

// Plotlines that the assistant has found in a written chapter. Their author decides what becomes of each; a proposal that
// was decided on stays, so that it is not made again.

const MAX_NAME_CHARS = 100
const MAX_INTENT_CHARS = 500
/** Half of what an effect can say, so that one that was there has room beside it. */
const MAX_SUMMARY_CHARS = MAX_PLOTLINE_MEANING_CHARS / 2

const PENDING = `
  SELECT p.id, p.project_id AS projectId, p.source_chapter_id AS sourceChapterId,
    chapters.title AS sourceChapterTitle, chapters.order_index AS sourceChapterOrderIndex,
    suggested_name AS suggestedName, intent_summary AS intentSummary, entry_state_after AS entryStateAfter,
    entry_summary AS entrySummary, supporting_quote AS supportingQuote, p.created_at AS createdAt
  FROM plotline_proposals p
  LEFT JOIN chapters ON chapters.id = p.source_chapter_id AND chapters.deleted_at IS NULL
  WHERE p.deleted_at IS NULL`

/** The oldest first. */
export const listPlotlineProposals = (connection: Connection, projectId: string): PlotlineProposal[] =>
  statement(connection, `${PENDING} AND p.project_id = ? ORDER BY p.created_at, p.id`).all(
    projectId.trim(),
  ) as PlotlineProposal[]

/** The names of plotlines that wait for their author's decision, the oldest first. */
export const listPendingPlotlineProposals = (connection: Connection, projectId: string): string[] =>
  listPlotlineProposals(connection, projectId).map(({ suggestedName }) => suggestedName)

const findPending = (connection: Connection, proposalId: string): PlotlineProposal | undefined =>
  statement(connection, `${PENDING} AND p.id = ?`).get(proposalId.trim()) as PlotlineProposal | undefined

/** Proposed again from the same chapter, it is the same one, also when its author has decided on it since. */
export function proposePlotline(
  connection: Connection,
  input: {
    projectId: string
    sourceChapterId: string
    suggestedName: string
    entrySummary: string
    intentSummary?: string | null
    entryStateAfter?: string | null
    supportingQuote?: string | null
  },
  env: Env = systemEnv,
): { proposalId: string; suggestedName: string; isDecided: boolean } {
  const projectId = requireText(input.projectId, '该工具需要在某本小说内使用。')
  const name = cutText(
    requireText(input.suggestedName, '建议的情节线名称 suggestedName 不能为空。'),
    MAX_NAME_CHARS,
  )
  const chapterId = requireText(input.sourceChapterId, '提议来源章节 sourceChapterId 不能为空。')
  const summary = requireText(input.entrySummary, '条目摘要 entrySummary 不能为空。')
  requireSourceChapter(connection, projectId, chapterId)
  const shortened = (text: string | null | undefined, limit: number) =>
    cutText(text?.trim() ?? '', limit) || null
  const key = createHash('sha256')
    .update(JSON.stringify([projectId, chapterId, comparableName(name)]))
    .digest('hex')
  return runInTransaction(connection, () => {
    // A chapter that is back from the trash has another id than the one in the keys of what was found in it.
    const known = statement(
      connection,
      `SELECT id AS proposalId, suggested_name AS suggestedName, deleted_at AS decidedAt FROM plotline_proposals
       WHERE project_id = ? AND (source_chapter_id = ? OR idempotency_key = ?)`,
    ).all(projectId, chapterId, key) as {
      proposalId: string
      suggestedName: string
      decidedAt: number | null
    }[]
    const same = known.find(({ suggestedName }) => comparableName(suggestedName) === comparableName(name))
    if (same) {
      const { decidedAt, ...proposal } = same
      return { ...proposal, isDecided: decidedAt !== null }
    }
    const id = env.uuid()
    statement(
      connection,
      `INSERT INTO plotline_proposals (id, project_id, source_chapter_id, suggested_name, intent_summary,
         entry_summary, entry_state_after, supporting_quote, idempotency_key, created_at, updated_at)
       VALUES (@id, @projectId, @chapterId, @name, @intent, @summary, @state, @quote, @key, @now, @now)`,
    ).run({
      id,
      projectId,
      chapterId,
      name,
      intent: shortened(input.intentSummary, MAX_INTENT_CHARS),
      summary: cutText(summary, MAX_SUMMARY_CHARS),
      state: shortened(input.entryStateAfter, MAX_PLOTLINE_STATE_CHARS),
      quote: shortened(input.supportingQuote, MAX_PLOTLINE_SUPPORTING_QUOTE_CHARS),
      key,
      now: env.now(),
    })
    noteChange(connection, projectId, 'plotlines')
    return { proposalId: id, suggestedName: name, isDecided: false }
  })
}

/** Makes a plotline of it, which begins in the chapter where it was found. */
export const acceptProposalAsNewPlotline = (
  connection: Connection,
  proposalId: string,
  env: Env = systemEnv,
): ProposalDecision =>
  decide(connection, proposalId, env, ({ projectId, suggestedName: name, intentSummary }) => {
    return createPlotline(connection, { projectId, name, intentSummary }, env).id
  })

/** Takes it for a part of a plotline that the novel has already. */
export const attachProposalToPlotline = (
  connection: Connection,
  proposalId: string,
  plotlineId: string,
  env: Env = systemEnv,
): ProposalDecision => decide(connection, proposalId, env, () => plotlineId.trim())

export function discardPlotlineProposal(
  connection: Connection,
  proposalId: string,
  env: Env = systemEnv,
): { status: 'gone' | 'discarded' } {
  const pending = findPending(connection, proposalId)
  if (pending) markDecided(connection, pending, env)
  return { status: pending ? 'discarded' : 'gone' }
}

function decide(
  connection: Connection,
  proposalId: string,
  env: Env,
  findLine: (proposal: PlotlineProposal) => string,
): ProposalDecision {
  return runInTransaction(connection, () => {
    const proposal = findPending(connection, proposalId)
    if (!proposal) return { status: 'gone' }
    const { projectId, sourceChapterId } = proposal
    const plotlineId = findLine(proposal)
    // A line has one effect in each chapter: what the chapter was found to do before stays beside this.
    const known = listChapterPlotlineEffects(connection, projectId, sourceChapterId).find(
      (effect) => effect.plotlineId === plotlineId,
    )
    const meaning = [known?.meaning, proposal.entrySummary].filter(Boolean).join('\n')
    const effect = recordPlotlineEffect(
      connection,
      projectId,
      {
        plotlineId,
        sourceChapterId,
        meaning: cutText(meaning, MAX_PLOTLINE_MEANING_CHARS),
        newCurrentState: proposal.entryStateAfter ?? known?.newCurrentState,
        lifecycleAction: known?.lifecycleAction,
        eventRefs: known?.eventRefs,
        supportingQuote: known?.supportingQuote ?? proposal.supportingQuote,
      },
      env,
    )
    markDecided(connection, proposal, env)
    return { status: 'applied', plotlineId, entryId: effect.id }
  })
}

function markDecided(connection: Connection, { id, projectId }: PlotlineProposal, env: Env): void {
  statement(
    connection,
    'UPDATE plotline_proposals SET deleted_at = @now, updated_at = @now WHERE id = @id',
  ).run({ id, now: env.now() })
  noteChange(connection, projectId, 'plotlines')
}
