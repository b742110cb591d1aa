/*
 * Reads and replaces a novel's eras, held as JSON in a column of its project row. Reading is
 * lenient: it skips malformed entries and numbers the rest from 0. Writing takes the order from
 * the position in the given array and also records the change of the project.
 */
import { z } from 'zod'
import { parsedList } from '../../../shared/json.ts'
import type { StoryEra, TimelineRequests } from '../../../shared/story/index.ts'
import { recordProjectChange } from '../../novel/index.ts'
import { type Connection, type Env, statement, systemEnv } from '../../runtime/index.ts'
import { requireStoredNovel } from '../facts/index.ts'

// The periods of a story, kept with its novel as one ordered list.

const storedEra = z.object({
  id: z.string(),
  name: z.string(),
  order: z.number().optional().catch(undefined),
})

/** Whatever cannot be read is no era. */
export function parseEras(json: string | null): StoryEra[] {
  // A missing or unreadable order becomes the position among the entries kept. Orders 5 for A and
  // 2 for C sort to C, A and are then renumbered 0 and 1.
  return parsedList(json)
    .flatMap((entry) => storedEra.safeParse(entry).data ?? [])
    .map(({ id, name, order }, index) => ({ id, name, order: order ?? index }))
    .sort((one, other) => one.order - other.order)
    .map((era, order) => ({ ...era, order }))
}

export function listStoryEras(connection: Connection, projectId: string): StoryEra[] {
  const row = statement(
    connection,
    'SELECT story_eras_json AS json FROM projects WHERE id = ? AND permanently_deleted = 0',
  ).get(projectId.trim()) as { json: string | null } | undefined
  // A novel without a matching row gives an empty list, just like one with no eras stored.
  return parseEras(row?.json ?? null)
}

/** Replaces the whole list. Events of an era that is gone fall under none. */
export function setStoryEras(
  connection: Connection,
  givenProjectId: string,
  given: TimelineRequests['timelineSetEras']['input']['eras'],
  env: Env = systemEnv,
): StoryEra[] {
  const projectId = requireStoredNovel(connection, givenProjectId)
  const used = new Set<string>()
  const eras = given
    .map(({ id, name }) => ({ id: id?.trim() ?? '', name: name.trim() }))
    .filter(({ name }) => name)
    .map(({ id: givenId, name }, order) => {
      // The first era to carry an id keeps it; a repeated, blank or missing one gets a new id.
      // Nameless entries are gone by now, so they neither claim an id nor leave a gap in the
      // order.
      const id = givenId && !used.has(givenId) ? givenId : env.uuid()
      used.add(id)
      return { id, name, order }
    })
  statement(
    connection,
    'UPDATE projects SET story_eras_json = ?, updated_at = ?, version = version + 1 WHERE id = ?',
  ).run(JSON.stringify(eras), env.now(), projectId)
  recordProjectChange(connection, projectId, env)
  return eras
}
