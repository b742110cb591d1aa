/*
 * Records, corrects and withdraws durable states of assets as rows of `asset_state_deltas`, and
 * reads them back for a chapter or as a facet vocabulary. Each writer first resolves the ids and
 * checks the input, then changes the row through a shared row helper, and last calls
 * `rebuildStateProjection` for the asset and facet it touched. That order matters, because the
 * projection is rebuilt from what the ledger says by then. The writers open no transaction
 * themselves, so it is the caller's that binds the row and its projection together. Reads go
 * through the view `visible_asset_state_deltas` and skip rows with `deleted_at`.
 */
import {
  LEDGER_ACTIONS,
  type LedgerAction,
  MAX_FACET_VOCABULARY_ENTRIES,
  MAX_STATE_FACET_CHARS,
  MAX_STATE_VALUE_CHARS,
  MAX_SUPPORTING_QUOTE_CHARS,
} from '../../../shared/story/index.ts'
import { refusal } from '../../ipc/index.ts'
import { beforePlace, type ChapterPlace, isBefore, placeBehind, requireText } from '../../novel/index.ts'
import { type Connection, type Env, statement, systemEnv } from '../../runtime/index.ts'
import { requireStoredNovel, requireSourceChapter, retractLedgerRow, stateDeltaId } from '../facts/index.ts'
import { boundedText, optionalText } from '../given-text.ts'
import { findProjectAsset } from '../membership.ts'
import { reviseRow, saveRow } from '../synced-row.ts'
import { rebuildStateProjection } from './state-reads.ts'

/**
 * From a chapter on, something durable about an asset is so, or no longer is: where it is, an injury, who holds
 * it. A facet names what, its value says how.
 */
export interface StateDelta {
  id: string
  projectId: string
  assetId: string
  facet: string
  action: LedgerAction
  /**
   * Text for `set` and null for `clear`; `checkValue` holds both writers to this.
   */
  value: string | null
  supportingQuote: string | null
  /**
   * Null for a state that is tied to no chapter. The vocabulary counts such rows whatever the
   * anchor.
   */
  sourceChapterId: string | null
  createdAt: number
  updatedAt: number
}

/**
 * The aliases match the fields of `StateDelta`, so rows are cast without a mapping step. It ends
 * before WHERE: each reader adds its own conditions, the one on `deleted_at` among them.
 */
const DELTAS = `
  SELECT deltas.id, deltas.project_id AS projectId, deltas.asset_id AS assetId, deltas.facet, deltas.action,
    deltas.value, deltas.supporting_quote AS supportingQuote, deltas.source_chapter_id AS sourceChapterId,
    deltas.created_at AS createdAt, deltas.updated_at AS updatedAt
  FROM visible_asset_state_deltas deltas`

export function recordStateDelta(
  connection: Connection,
  givenProjectId: string,
  input: {
    assetId: string
    facet: string
    action: LedgerAction
    value?: string | null
    supportingQuote?: string | null
    sourceChapterId?: string | null
  },
  env: Env = systemEnv,
): StateDelta {
  const projectId = requireStoredNovel(connection, givenProjectId)
  const assetId = requireText(input.assetId, 'Asset id is required.')
  if (!findProjectAsset(connection, projectId, assetId)) {
    throw refusal('gone', `State assets must belong to the project: ${assetId}`)
  }
  const facet = boundedText(input.facet, MAX_STATE_FACET_CHARS, '状态名称')
  const values = checkValue(input.action, input.value)
  const sourceChapterId = requireSourceChapter(connection, projectId, input.sourceChapterId)
  // The id is asked for by novel, chapter, asset and facet. Action and value are not passed, so
  // they can't set two records of one facet in one chapter apart.
  const id = stateDeltaId(connection, projectId, sourceChapterId, assetId, facet)
  saveRow(
    connection,
    'asset_state_deltas',
    id,
    {
      identity: { project_id: projectId, asset_id: assetId, facet, source_chapter_id: sourceChapterId },
      values: {
        ...values,
        supporting_quote: optionalText(input.supportingQuote, MAX_SUPPORTING_QUOTE_CHARS),
      },
    },
    env,
  )
  rebuildStateProjection(connection, projectId, [{ assetId, facet }], env)
  // Read back rather than assembled from the input, so that the caller gets the stored timestamps.
  // The row was saved just above, hence the assertion.
  return findDelta(connection, projectId, id)!
}

export function retractStateDelta(
  connection: Connection,
  projectId: string,
  changeId: string,
  env: Env = systemEnv,
): void {
  // Loaded before the row is retracted, because the rebuild below needs its asset and facet, and
  // `findDelta` no longer finds a deleted row.
  const delta = requireDelta(connection, projectId, changeId)
  const message = 'State change does not exist'
  retractLedgerRow(connection, 'asset_state_deltas', { projectId, id: delta.id, message }, env)
  rebuildStateProjection(connection, delta.projectId, [delta], env)
}

/** An absent field keeps what is stored. */
export interface StateDeltaPatch {
  /**
   * Changing `set` to `clear` needs no `value` beside it, but changing `clear` to `set` does.
   */
  action?: LedgerAction
  value?: string | null
  supportingQuote?: string | null
}

/** Corrects a record where it stands: it stays with its asset, its facet and its chapter. */
export function reviseStateDelta(
  connection: Connection,
  projectId: string,
  changeId: string,
  patch: StateDeltaPatch,
  env: Env = systemEnv,
): StateDelta {
  const stored = requireDelta(connection, projectId, changeId)
  const action = patch.action ?? stored.action
  // A stored value is carried over only under `set`. With 'wounded' stored, a patch of just `{
  // action: 'clear' }` gives null here and passes `checkValue`; keeping 'wounded' would make it
  // throw.
  const keptValue = action === 'set' ? stored.value : null
  // Compared with undefined and not joined by `??`, because null is a real input: it takes the
  // quote away.
  const quote = patch.supportingQuote === undefined ? stored.supportingQuote : patch.supportingQuote
  reviseRow(
    connection,
    'asset_state_deltas',
    stored.id,
    {
      ...checkValue(action, patch.value === undefined ? keptValue : patch.value),
      supporting_quote: optionalText(quote, MAX_SUPPORTING_QUOTE_CHARS),
    },
    env,
  )
  // Asset and facet can't change in a revision, so the one stored pair is all that needs
  // rebuilding.
  rebuildStateProjection(connection, stored.projectId, [stored], env)
  return findDelta(connection, stored.projectId, stored.id)!
}

function checkValue(action: LedgerAction, given: string | null | undefined) {
  // The type does not exist at run time, so an action from outside, such as a model's tool call,
  // is checked against the list itself.
  if (!LEDGER_ACTIONS.includes(action)) throw new Error(`Unknown state action: ${String(action)}`)
  const value = optionalText(given, MAX_STATE_VALUE_CHARS)
  // Tested after `optionalText`, so a value that it reduces to null counts as missing for `set`
  // and as absent for `clear`.
  if (action === 'set' && value === null) throw new Error('set 必须提供 value（当前的持久状态值）。')
  if (action === 'clear' && value !== null) {
    throw new Error('clear 不带 value（它表示这个 facet 自此不再成立）。')
  }
  return { action, value }
}

function findDelta(connection: Connection, projectId: string, id: string): StateDelta | null {
  // Id and novel must both match: a record of another novel is reported as if it did not exist.
  const row = statement(
    connection,
    `${DELTAS} WHERE deltas.id = ? AND deltas.project_id = ? AND deltas.deleted_at IS NULL`,
  ).get(id, projectId) as StateDelta | undefined
  return row ?? null
}

function requireDelta(connection: Connection, projectId: string, changeId: string): StateDelta {
  const id = changeId.trim()
  const delta = findDelta(connection, projectId.trim(), id)
  if (!delta) throw refusal('gone', `State change does not exist: ${id}`)
  return delta
}

/** Whether an asset ever had this state, in any chapter. */
export function facetEverSet(
  connection: Connection,
  projectId: string,
  assetId: string,
  facet: string,
): boolean {
  // Looks at no order of chapters and no later `clear`: a state that has since ended still counts.
  // Only the facet is trimmed here, so the ids must arrive exactly as stored.
  const row = statement(
    connection,
    `SELECT 1 FROM visible_asset_state_deltas
     WHERE project_id = ? AND asset_id = ? AND facet = ? AND action = 'set' AND deleted_at IS NULL LIMIT 1`,
  ).get(projectId, assetId, facet.trim())
  return row !== undefined
}

/** What one chapter itself says about the states of assets. */
export const listChapterStateDeltaRows = (
  connection: Connection,
  projectId: string,
  chapterId: string,
): StateDelta[] =>
  statement(
    connection,
    `${DELTAS} JOIN assets ON assets.id = deltas.asset_id AND assets.deleted_at IS NULL
     WHERE deltas.project_id = ? AND deltas.source_chapter_id = ? AND deltas.deleted_at IS NULL
     ORDER BY assets.name, deltas.facet, deltas.id`,
  ).all(projectId, chapterId) as StateDelta[]

/**
 * The names that the novel gives to states, the most used first, so that one state does not get two names. The
 * anchor's own chapter counts: its names are offered when it is settled again.
 */
export function readProjectFacetVocabulary(
  connection: Connection,
  projectId: string,
  limit = MAX_FACET_VOCABULARY_ENTRIES,
  anchor?: ChapterPlace,
): { facet: string; usageCount: number }[] {
  // A null chapter is tested apart because in SQL `NULL NOT IN (…)` is not true once the list has
  // entries, and those rows would drop out. Without an anchor only deleted chapters are left out,
  // and the spread adds no parameters. The limit is cut to a whole number of at least 1: 2.9 gives
  // 2, and 0 gives 1. Equal counts are ordered by facet, which keeps the list stable.
  return statement(
    connection,
    // Most records count, so it is quicker to know the others than to look up the asset and the chapter of each.
    `SELECT deltas.facet, count(*) AS usageCount
     FROM visible_asset_state_deltas deltas
     WHERE deltas.project_id = @projectId AND deltas.deleted_at IS NULL
       AND deltas.asset_id NOT IN (SELECT id FROM assets WHERE deleted_at IS NOT NULL)
       AND (deltas.source_chapter_id IS NULL OR deltas.source_chapter_id NOT IN (
         SELECT id FROM chapters
         WHERE deleted_at IS NOT NULL ${anchor ? `OR NOT ${isBefore('chapters')}` : ''}
       ))
     GROUP BY deltas.facet ORDER BY usageCount DESC, deltas.facet LIMIT @limit`,
  ).all({
    projectId,
    ...(anchor && beforePlace(placeBehind(anchor))),
    limit: Math.max(1, Math.trunc(limit)),
  }) as {
    facet: string
    usageCount: number
  }[]
}
