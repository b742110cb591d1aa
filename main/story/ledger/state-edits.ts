/*
 * Shows the states of one asset to its author and turns the edited rows back into ledger records.
 * An edit is compared with the state that holds now; a difference leads to a new record, a clear,
 * or a correction of the record the author was looking at. Frontier and current states are read
 * once before the loop, and the projection is read afresh after it. A separate entry corrects a
 * state by its facet alone.
 */
import {
  type AssetStateProjection,
  type AuthorStateEdit,
  MAX_AUTHOR_STATE_ROWS,
} from '../../../shared/story/index.ts'
import { refusal } from '../../ipc/index.ts'
import { requireText } from '../../novel/index.ts'
import { type Connection, type Env, statement, systemEnv } from '../../runtime/index.ts'
import {
  findChapterAnchorRow,
  getWritingFrontierOrder,
  resolveFrontierChapter,
  resolveRecordAnchor,
} from '../facts/index.ts'
import { foldStates, readStateHistory } from './state-reads.ts'
import { recordStateDelta, reviseStateDelta, type StateDelta, type StateDeltaPatch } from './states.ts'

// The states of an asset as its author sees and corrects them. They are asked for through `accessToWords`, or the first
// fact of a chapter that is being written would hold from the beginning.

export function readAssetStateProjection(
  connection: Connection,
  givenProjectId: string,
  givenAssetId: string,
): AssetStateProjection {
  const projectId = givenProjectId.trim()
  const assetId = givenAssetId.trim()
  // `deltaRef` is the id of the record behind the value; an edit can send it back to say which
  // record it means.
  const entries = foldStates(connection, projectId, { assetIds: [assetId] }).map((row) => ({
    deltaRef: row.id,
    facet: row.facet,
    value: row.value ?? '',
    sourceChapter: readSource(connection, projectId, row.sourceChapterId),
  }))
  // Facets are compared by code unit, so their order does not depend on the locale.
  return {
    assetId,
    anchorOrderIndex: getWritingFrontierOrder(connection, projectId).orderIndex,
    entries: entries.sort((one, other) => (one.facet < other.facet ? -1 : 1)),
  }
}

function readSource(connection: Connection, projectId: string, chapterId: string | null) {
  const row = chapterId === null ? null : findChapterAnchorRow(connection, projectId, chapterId)
  return row && { id: row.id, title: row.title, orderIndex: row.orderIndex }
}

export function applyAuthorAssetStateEdits(
  connection: Connection,
  input: { projectId: string; assetId: string; entries: readonly AuthorStateEdit[] },
  env: Env = systemEnv,
): AssetStateProjection {
  const projectId = requireText(input.projectId, '该操作需要在某本小说内进行。')
  const assetId = requireText(input.assetId, '资产 id 不能为空。')
  if (!statement(connection, 'SELECT 1 FROM assets WHERE id = ? AND deleted_at IS NULL').get(assetId)) {
    throw refusal('gone', `资产不存在或已删除：${assetId}`)
  }
  const frontier = resolveFrontierChapter(connection, projectId)
  // A snapshot from before the edits. It does not go stale within the loop, because `seen` lets a
  // facet through once.
  const current = new Map(
    foldStates(connection, projectId, { assetIds: [assetId] }).map((row) => [row.facet, row]),
  )
  const seen = new Set<string>()
  // Rows past the limit are dropped without an error, and blank or repeated rows count towards it.
  for (const entry of input.entries.slice(0, MAX_AUTHOR_STATE_ROWS)) {
    const facet = entry.facet.trim()
    // The first row of a facet wins: after 'mood', a row ' mood ' trims to the same name and is
    // skipped.
    if (!facet || seen.has(facet)) continue
    seen.add(facet)
    const value = entry.value.trim()
    const holding = current.get(facet)
    // Nothing to do when the value is unchanged. This also covers a blank value for a state that
    // does not hold, as '' equals ''.
    if (value === (holding?.value ?? '')) continue
    const history = readStateHistory(connection, projectId, { assetId, facet })
    const { deltaRef } = entry
    // A ref can point to an older `set` that no longer holds; a ref to a clear or to an unknown
    // record gives undefined. Without a ref, the state in force is meant.
    const shown = deltaRef ? history.find(({ id, action }) => id === deltaRef && action === 'set') : holding
    // What the author ended has given way to something else meanwhile.
    if (!value && shown?.id !== holding?.id) continue
    // The value decides the action: 'tired' makes a set, '' a clear.
    const record = (sourceChapterId: string | null) => {
      const action = value ? 'set' : 'clear'
      recordStateDelta(connection, projectId, { assetId, facet, action, value, sourceChapterId }, env)
    }
    // A blank value comes here whatever the verb, so ending a state adds a clear and leaves the
    // earlier record standing.
    if (!value || entry.verb === 'record') {
      record(resolveRecordAnchor(connection, projectId, entry.sourceChapterId, frontier))
    } else if (shown) {
      reviseStateDelta(connection, projectId, shown.id, { value }, env)
    } else {
      // A state that has ended begins anew where the book is now: from the beginning on, it would end again.
      record(history.length > 0 ? (frontier?.id ?? null) : null)
    }
  }
  return readAssetStateProjection(connection, projectId, assetId)
}

/** Corrects the record that gave a state its latest value. */
export function reviseStateDeltaByFacet(
  connection: Connection,
  projectId: string,
  assetId: string,
  givenFacet: string,
  patch: StateDeltaPatch,
  env: Env = systemEnv,
): StateDelta {
  const facet = requireText(givenFacet, '状态名称不能为空。')
  // With one key, the first row is the state in force. If there is none, because it was cleared or
  // its chapter has no text, the last `set` of the history is corrected instead.
  const [holding] = foldStates(connection, projectId, { keys: [{ assetId, facet }] })
  const latest =
    holding ??
    readStateHistory(connection, projectId, { assetId, facet }).findLast(({ action }) => action === 'set')
  if (!latest) throw refusal('gone', `Unknown state facet for this asset: ${facet}`)
  return reviseStateDelta(connection, projectId, latest.id, patch, env)
}
