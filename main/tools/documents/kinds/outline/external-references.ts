import { DocumentError } from '../../../../assistant/calls/index.ts'
import type { Connection } from '../../../../runtime/index.ts'

/** What ties two events, by its columns: both ends, and the chapter that says so. */
const TIES = [
  ['asset_relation_changes', 'source_asset_id', 'target_asset_id', 'source_chapter_id'],
  ['event_order_constraints', 'before_event_asset_id', 'after_event_asset_id', null],
] as const

/** What may speak of an event, by its columns: the event, and the chapter that says so. */
const CITATIONS = [
  // What two events that both go are to each other is nobody else's, unless a chapter tells it.
  ...TIES.flatMap(([table, one, other, chapter]) => [
    tie(table, one, other, chapter),
    tie(table, other, one, chapter),
  ]),
  citation('asset_state_deltas', 'asset_id'),
  citation('event_awareness_changes', 'event_asset_id'),
  citation('asset_mentions', 'asset_id', 'chapter_id'),
  `SELECT 'plotline_asset_links' AS source, r.asset_id AS assetId, NULL AS chapterId, p.name AS name
   FROM plotline_asset_links r JOIN plotlines p ON p.id = r.plotline_id WHERE r.deleted_at IS NULL`,
  `SELECT 'project_assets' AS source, r.asset_id AS assetId, NULL AS chapterId, p.title AS name
   FROM project_assets r JOIN projects p ON p.id = r.project_id
   WHERE r.deleted_at IS NULL AND r.project_id <> @projectId`,
  `SELECT 'plotline_effects' AS source, e.value AS assetId, r.source_chapter_id AS chapterId, NULL AS name
   FROM plotline_effects r, json_each(coalesce(r.event_refs_json, '[]')) e WHERE r.deleted_at IS NULL`,
]

function citation(table: string, asset: string, chapter: string | null = 'source_chapter_id'): string {
  return `SELECT '${table}' AS source, r.${asset} AS assetId, ${chapter ? `r.${chapter}` : 'NULL'} AS chapterId,
    NULL AS name FROM ${table} r WHERE r.deleted_at IS NULL`
}

function tie(table: string, asset: string, other: string, chapter: string | null): string {
  const isTold = chapter ? `r.${chapter} IS NOT NULL OR ` : ''
  return `${citation(table, asset, chapter)}
    AND (${isTold}r.${other} NOT IN (SELECT value FROM json_each(@assets)))`
}

interface Citation {
  source: string
  event: string
  chapter: string | null
  number: number | null
  name: string | null
}

const MAX_NAMED = 20

const PLACES: Record<string, (citation: Citation) => string> = {
  event_order_constraints: () => 'the order of events',
  plotline_asset_links: ({ name }) => `the plotline "${name}"`,
  project_assets: ({ name }) => `the novel "${name}"`,
}

/**
 * Refuses to delete events of which something speaks that stays. It says where, so that the author can take it back: the
 * same event in the same chapter once.
 */
export function assertExternalReferences(
  connection: Connection,
  projectId: string,
  chapterIds: readonly string[],
  assetIds: readonly string[],
): void {
  if (assetIds.length === 0) return
  const given = { projectId, chapters: JSON.stringify(chapterIds), assets: JSON.stringify(assetIds) }
  const found = connection
    .prepare(
      `SELECT DISTINCT c.source, a.name AS event, chapters.title AS chapter, chapters.order_index AS number, c.name
       FROM (${CITATIONS.join(' UNION ALL ')}) c
       JOIN assets a ON a.id = c.assetId
       LEFT JOIN chapters ON chapters.id = c.chapterId
       WHERE c.assetId IN (SELECT value FROM json_each(@assets))
         AND (c.chapterId IS NULL OR c.chapterId NOT IN (SELECT value FROM json_each(@chapters)))
       ORDER BY number, event LIMIT 1000`,
    )
    .all(given) as Citation[]
  const places = new Map<string, string>()
  for (const citing of found) {
    const { source, event, chapter, number } = citing
    const place = chapter === null ? PLACES[source]?.(citing) : `chapter ${number}, "${chapter}"`
    const message = `"${event}" is still part of ${place ?? 'the story world'}.`
    if (!places.has(message)) places.set(message, source)
  }
  if (places.size === 0) return
  const issues = [...places].slice(0, MAX_NAMED).map(([message, field]) => ({
    code: 'external_reference',
    field,
    message,
  }))
  const more = places.size - issues.length
  throw new DocumentError(
    'DEPENDENCY_CONFLICT',
    `Another live record refers to an event owned by this deletion. Resolve that reference first; unrelated records will not be deleted.${more > 0 ? ` And ${more} more.` : ''}`,
    { issues },
  )
}
