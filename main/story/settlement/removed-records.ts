/*
 * Finds the records of a chapter that were deleted after a given time, and puts each into words.
 * There is one query per changeset section, all with the same three columns: a JSON key, a
 * description and the time of deletion. `listRecordsRemovedSince` adds the common order and limit
 * to each, runs them in turn and joins the results into one list.
 */
import { type Connection, statement } from '../../runtime/index.ts'
import type { ChangesetSection } from './changeset.ts'

/** A record that was taken back after a settlement. Whoever makes it again should know that somebody did not want it. */
export interface RemovedRecord {
  section: ChangesetSection
  /** What the record is about; an event is known by its name. */
  key: string[]
  /** In words. */
  was: string
}

/**
 * Counts for each section by itself, so five full sections give up to 200 records.
 */
const MAX_REMOVED = 40

/**
 * The order of the columns matters, since sorting and reading go by position. Apart from events,
 * each query joins its asset or plotline undeleted: a record whose subject is gone too is not
 * reported. `satisfies` makes a new section without a query a type error.
 */
const REMOVED = {
  events: `
    SELECT json_array(assets.name), assets.name, assets.deleted_at
    FROM asset_event_details details
    JOIN assets ON assets.id = details.asset_id AND assets.project_id = @projectId
    WHERE details.source_chapter_id = @chapterId AND assets.deleted_at > @since`,
  states: `
    SELECT json_array(deltas.asset_id, deltas.facet), assets.name || ' · ' || deltas.facet, deltas.deleted_at
    FROM visible_asset_state_deltas deltas
    JOIN assets ON assets.id = deltas.asset_id AND assets.deleted_at IS NULL
    WHERE deltas.source_chapter_id = @chapterId AND deltas.project_id = @projectId AND deltas.deleted_at > @since`,
  knowledge: `
    SELECT json_array(changes.character_asset_id, changes.claim_id), assets.name || ' · ' || claims.claim_text,
      changes.deleted_at
    FROM visible_claim_stance_changes changes
    JOIN assets ON assets.id = changes.character_asset_id AND assets.deleted_at IS NULL
    JOIN visible_story_claims claims ON claims.id = changes.claim_id
    WHERE changes.source_chapter_id = @chapterId AND changes.project_id = @projectId AND changes.deleted_at > @since`,
  awareness: `
    SELECT json_array(changes.character_asset_id, changes.event_asset_id), assets.name || ' · ' || event.name,
      changes.deleted_at
    FROM visible_event_awareness_changes changes
    JOIN assets ON assets.id = changes.character_asset_id AND assets.deleted_at IS NULL
    JOIN assets event ON event.id = changes.event_asset_id AND event.deleted_at IS NULL
    WHERE changes.source_chapter_id = @chapterId AND changes.project_id = @projectId AND changes.deleted_at > @since`,
  plotlines: `
    SELECT json_array(effects.plotline_id), plotlines.name || ' · ' || effects.meaning, effects.deleted_at
    FROM visible_plotline_effects effects
    JOIN plotlines ON plotlines.id = effects.plotline_id AND plotlines.deleted_at IS NULL
    WHERE effects.source_chapter_id = @chapterId AND effects.project_id = @projectId AND effects.deleted_at > @since`,
} satisfies Record<ChangesetSection, string>

/**
 * `since` is exclusive: a record deleted at exactly that time is left out.
 */
export function listRecordsRemovedSince(
  connection: Connection,
  projectId: string,
  chapterId: string,
  since: number,
): RemovedRecord[] {
  return (Object.keys(REMOVED) as ChangesetSection[]).flatMap((section) => {
    // Newest first, so the limit cuts off the oldest removals; equal times are ordered by key. The
    // third column serves this sorting and is dropped afterwards.
    const rows = statement(connection, `${REMOVED[section]} ORDER BY 3 DESC, 1 LIMIT ${MAX_REMOVED}`)
      .raw()
      .all({ projectId, chapterId, since }) as [string, string, number][]
    // The key comes back as a list of strings, in the form that `recordKey` takes when settling
    // compares it with newly created records.
    return rows.map(([key, was]) => ({ section, key: JSON.parse(key) as string[], was }))
  })
}
