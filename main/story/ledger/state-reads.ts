import { beforePlace, type ChapterPlace, isBefore, latestFirst, requireText } from '../../novel/index.ts'
import { type Connection, type Env, statement, systemEnv } from '../../runtime/index.ts'
import {
  foldRecords,
  HOLDS_TEXT,
  inStoryOrder,
  type LedgerRow,
  readChapterPlaces,
  type Reading,
  requireEntryOrder,
} from '../facts/index.ts'
import { distinctIds } from '../given-text.ts'
import { type Projection, writeProjection } from './projection.ts'

// What is so about assets at a chapter. Facts of a chapter whose text is gone wait until it has text again.

interface StateKey {
  assetId: string
  facet: string
}

interface AssetState extends StateKey {
  projectId: string
  value: string
  sourceChapterId: string | null
  /** Holds no longer: the chapter has ended it. */
  hasEnded?: true
}

/** A state with the record that gave it. */
export interface StateRow extends LedgerRow, StateKey {
  action: string
  value: string | null
}

const keyOf = ({ assetId, facet }: StateKey): string => `${assetId}\n${facet}`

const ROWS = `
  SELECT id, asset_id AS assetId, facet, action, value, source_chapter_id AS sourceChapterId,
    created_at AS createdAt
  FROM visible_asset_state_deltas WHERE project_id = ? AND deleted_at IS NULL`

/** The live records of the novel, or of these assets or states alone. */
function readRows(
  connection: Connection,
  projectId: string,
  { assetIds, keys }: { assetIds?: readonly string[]; keys?: readonly StateKey[] },
): StateRow[] {
  if (keys) {
    const ofKey = statement(connection, `${ROWS} AND asset_id = ? AND facet = ?`)
    return keys.flatMap(({ assetId, facet }) => ofKey.all(projectId, assetId, facet) as StateRow[])
  }
  if (assetIds) {
    const ofAsset = statement(connection, `${ROWS} AND asset_id = ?`)
    return assetIds.flatMap((id) => ofAsset.all(projectId, id) as StateRow[])
  }
  return statement(connection, ROWS).all(projectId) as StateRow[]
}

/** The records in the order of the story, for whoever looks for the one that gave a value. */
export function readStateHistory(connection: Connection, projectId: string, key: StateKey): StateRow[] {
  const rows = readRows(connection, projectId, { keys: [key] })
  return inStoryOrder(readChapterPlaces(connection, projectId, rows), rows)
}

export function foldStates(
  connection: Connection,
  projectId: string,
  wanted: { assetIds?: readonly string[]; keys?: readonly StateKey[] } = {},
  reading: Reading = {},
): StateRow[] {
  const rows = readRows(connection, projectId, wanted)
  const { holding } = foldRecords(connection, projectId, rows, keyOf, { ...reading, needsText: true })
  // Asked once per asset and not per record: there are many more of these.
  const isLive = statement(connection, 'SELECT 1 FROM assets WHERE id = ? AND deleted_at IS NULL')
  const live = new Map<string, boolean>()
  return holding.filter(({ assetId }) => {
    let known = live.get(assetId)
    if (known === undefined) live.set(assetId, (known = isLive.get(assetId) !== undefined))
    return known
  })
}

const toStates = (projectId: string, rows: readonly StateRow[]): AssetState[] =>
  rows.map(({ assetId, facet, value, sourceChapterId }) => ({
    projectId,
    assetId,
    facet,
    value: value ?? '',
    sourceChapterId,
  }))

/** A list of ids that holds none asks for nothing, not for everything. */
interface StateFilter {
  assetIds?: readonly string[]
}

export function readAssetStatesAtChapterEntry(
  connection: Connection,
  projectId: string,
  targetChapterId: string,
  { assetIds }: StateFilter = {},
): AssetState[] {
  const before = requireEntryOrder(connection, projectId, targetChapterId)
  const states = assetIds
    ? findLatestStates(connection, projectId, distinctIds(assetIds), before).filter(isHolding)
    : foldStates(connection, projectId, {}, { before })
  return toStates(projectId, states)
}

/** The same of a few assets, and what was so of them earlier and no longer is. */
export function readAssetStatesWithEnded(
  connection: Connection,
  projectId: string,
  targetChapterId: string,
  assetIds: readonly string[],
): AssetState[] {
  const before = requireEntryOrder(connection, projectId, targetChapterId)
  return findLatestStates(connection, projectId, distinctIds(assetIds), before).flatMap((row) => {
    if (isHolding(row)) return toStates(projectId, [row])
    const history = readStateHistory(connection, projectId, row)
    const earlier = history.slice(
      0,
      history.findIndex(({ id }) => id === row.id),
    )
    const value = earlier.findLast(isHolding)?.value
    return value ? [{ ...toStates(projectId, [{ ...row, value }])[0]!, hasEnded: true }] : []
  })
}

const isHolding = ({ action }: StateRow): boolean => action !== 'clear'

/**
 * The latest word on each state of a few assets before a chapter. A long novel has thousands of records of its main characters; this goes back
 * chapter by chapter, and only until every state that they ever had is found.
 */
function findLatestStates(
  connection: Connection,
  projectId: string,
  assetIds: readonly string[],
  before: ChapterPlace,
): StateRow[] {
  const wanted = { projectId, assetIds: JSON.stringify(assetIds), ...beforePlace(before) }
  const count = connection.prepare(COUNT_OF_KEYS).pluck().get(wanted) as number
  const latest = new Map<string, StateRow>()
  for (const source of [EARLIER_STATES, TIMELESS_STATES]) {
    if (latest.size === count) break
    for (const row of connection.prepare(source).iterate(wanted) as Iterable<StateRow>) {
      const key = keyOf(row)
      if (!latest.has(key)) latest.set(key, row)
      if (latest.size === count) break
    }
  }
  return [...latest.values()]
}

const OF_ASSETS = 'asset_id IN (SELECT value FROM json_each(@assetIds))'

/** Read from the index alone, so it also counts what was taken back. */
const COUNT_OF_KEYS = `
  SELECT count(*) FROM (
    SELECT DISTINCT asset_id, facet FROM asset_state_deltas
    WHERE project_id = @projectId AND ${OF_ASSETS}
  )`

const selectStates = (source: string) => `
  SELECT deltas.id, deltas.asset_id AS assetId, deltas.facet, deltas.action, deltas.value,
    deltas.source_chapter_id AS sourceChapterId, deltas.created_at AS createdAt
  FROM ${source}
  JOIN assets ON assets.id = deltas.asset_id AND assets.deleted_at IS NULL
  WHERE deltas.deleted_at IS NULL AND deltas.project_id = @projectId AND deltas.${OF_ASSETS}`

const EARLIER_STATES = `${selectStates(`chapters
  CROSS JOIN visible_asset_state_deltas deltas ON deltas.source_chapter_id = chapters.id`)}
    AND chapters.project_id = @projectId AND chapters.deleted_at IS NULL
    AND ${isBefore('chapters')} AND ${HOLDS_TEXT}
  ORDER BY ${latestFirst('chapters')}, deltas.created_at DESC, deltas.id DESC`

const TIMELESS_STATES = `${selectStates('visible_asset_state_deltas deltas')}
    AND deltas.source_chapter_id IS NULL
  ORDER BY deltas.created_at DESC, deltas.id DESC`

/** Folded at every read: the projection does not hear when a chapter loses its text. */
export function readCurrentAssetStates(
  connection: Connection,
  projectId: string,
  { assetIds }: StateFilter = {},
): AssetState[] {
  const states = toStates(
    projectId,
    foldStates(connection, projectId, { assetIds: assetIds && distinctIds(assetIds) }),
  )
  const order = (one: string, other: string) => (one < other ? -1 : Number(one > other))
  return states.sort((one, other) => order(one.assetId, other.assetId) || order(one.facet, other.facet))
}

const projection: Projection<AssetState> = {
  table: 'asset_state_current',
  keyOf,
  keyColumns: ['project_id', 'asset_id', 'facet'],
  columns: {
    project_id: (state) => state.projectId,
    asset_id: (state) => state.assetId,
    facet: (state) => state.facet,
    value: (state) => state.value,
    source_chapter_id: (state) => state.sourceChapterId,
  },
}

const STORED = `
  SELECT project_id AS projectId, asset_id AS assetId, facet, value, source_chapter_id AS sourceChapterId
  FROM asset_state_current WHERE project_id = ?`

/** Brings the projection in line with the ledger: for these states, or for the whole novel. */
export function rebuildStateProjection(
  connection: Connection,
  givenProjectId: string,
  givenKeys: readonly StateKey[] = [],
  env: Env = systemEnv,
): void {
  const projectId = requireText(givenProjectId, 'Project id is required.')
  const named = givenKeys.filter(({ assetId, facet }) => assetId.trim() && facet.trim())
  const keys = named.length ? [...new Map(named.map((key) => [keyOf(key), key])).values()] : undefined
  const stored = keys
    ? keys.flatMap(({ assetId, facet }) =>
        statement(connection, `${STORED} AND asset_id = ? AND facet = ?`).all(projectId, assetId, facet),
      )
    : statement(connection, STORED).all(projectId)
  const wanted = toStates(projectId, foldStates(connection, projectId, { keys }))
  writeProjection(connection, projection, stored as AssetState[], wanted, env.now())
}
