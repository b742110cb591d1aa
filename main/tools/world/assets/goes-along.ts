/*
 * Counts, novel by novel, the live records that point at assets about to be deleted, and compares
 * two such counts. recordsGoingWith starts a tally with the current novel, adds the novels that
 * link an asset, and turns the tally into notes. isMoreThan sets the notes once shown to the
 * author beside fresh ones, after totalsOf has flattened both into one number per title and kind
 * of record.
 */
import type { ChangeNote, OwnedRecords } from '../../../../shared/assistant/index.ts'
import type { Connection } from '../../../runtime/index.ts'

/**
 * project_id has to stay the first column, since pluck keeps just that one, and a row stands for
 * one record. DISTINCT lets three changes of one relation in a novel count as 1.
 */
const COUNTS: Record<Exclude<keyof OwnedRecords, 'effects' | 'promises'>, string> = {
  states: 'SELECT project_id FROM visible_asset_state_deltas WHERE asset_id = @id AND deleted_at IS NULL',
  relationships: `SELECT DISTINCT project_id, relation_ref FROM asset_relation_changes
    WHERE (source_asset_id = @id OR target_asset_id = @id) AND deleted_at IS NULL`,
  knowledge: `SELECT project_id FROM claim_stance_changes WHERE character_asset_id = @id AND deleted_at IS NULL
    UNION ALL
    SELECT project_id FROM event_awareness_changes WHERE character_asset_id = @id AND deleted_at IS NULL`,
  plotlines: `SELECT plotlines.project_id FROM plotline_asset_links links JOIN plotlines ON plotlines.id = plotline_id
    WHERE links.asset_id = @id AND links.deleted_at IS NULL`,
}

/** What goes with an asset, in every novel that speaks of it: no bin brings it back. */
export function recordsGoingWith(
  connection: Connection,
  projectId: string,
  assets: readonly { id: string }[],
): ChangeNote[] {
  const novels = new Map<string, OwnedRecords>([[projectId, {}]])
  for (const { id } of assets) {
    const shared = connection
      .prepare('SELECT project_id FROM project_assets WHERE asset_id = ? AND deleted_at IS NULL')
      .pluck()
      .all(id) as string[]
    // A novel that links the asset gets an entry even when it has no records, so that its title
    // still reaches the author.
    for (const novel of shared) if (!novels.has(novel)) novels.set(novel, {})
    for (const [records, sql] of Object.entries(COUNTS) as [keyof typeof COUNTS, string][])
      for (const novel of connection.prepare(sql).pluck().all({ id }) as string[]) {
        const counted = novels.get(novel) ?? {}
        counted[records] = (counted[records] ?? 0) + 1
        novels.set(novel, counted)
      }
  }
  const titleOf = connection.prepare('SELECT title FROM projects WHERE id = ? AND deleted_at IS NULL').pluck()
  return [...novels].flatMap(([novel, records]): ChangeNote[] => {
    // The current novel is in the map from the start, so without records it must be dropped here.
    // Its note carries no title.
    if (novel === projectId) return Object.keys(records).length > 0 ? [{ note: 'goesAlong', records }] : []
    // A deleted novel has no title here and gets no note.
    const title = titleOf.get(novel) as string | undefined
    return title === undefined ? [] : [{ note: 'goesAlong', records, novel: title }]
  })
}

/** Whether something goes now that its author was not told of when they were asked. */
export function isMoreThan(told: readonly ChangeNote[], now: readonly ChangeNote[]): boolean {
  const known = totalsOf(told)
  // Told of 2 states, 3 now gives true and 1 gives false. A kind that was not told of counts as 0.
  return [...totalsOf(now)].some(([what, count]) => count > (known.get(what) ?? 0))
}

/** Several novels can have one title, and then count as one. */
function totalsOf(notes: readonly ChangeNote[]): Map<string, number> {
  const totals = new Map<string, number>()
  for (const note of notes) {
    if (note.note !== 'goesAlong') continue
    // The added 1 makes a further novel count as more, even if its records are empty.
    for (const [name, count] of Object.entries({ novels: 1, ...note.records })) {
      const what = JSON.stringify([note.novel, name])
      totals.set(what, (totals.get(what) ?? 0) + count)
    }
  }
  return totals
}
