import { MAX_PRESENT_CHARACTERS } from '../../../shared/story/index.ts'
import { type Connection, statement } from '../../runtime/index.ts'
import { findProjectCharacter, selectInProject } from '../membership.ts'

interface PresentCharacter {
  assetId: string
  name: string
}

/**
 * Who is in a chapter: whom the caller names, whom the plan needs, whom the text mentions, in this order. Only when nobody is
 * named at all, the novel's most important characters stand in for them.
 */
export function inferPresentCharacters(
  connection: Connection,
  given: {
    projectId: string
    explicitAssetIds?: readonly string[]
    planRequiredAssetIds?: readonly string[]
    mentionChapterId?: string | null
  },
): PresentCharacter[] {
  const { projectId, explicitAssetIds = [], planRequiredAssetIds = [], mentionChapterId } = given
  const named = [
    ...explicitAssetIds,
    ...planRequiredAssetIds,
    ...(mentionChapterId ? listMentionedIds(connection, projectId, mentionChapterId) : []),
  ]
  const ids = new Set(named.map((id) => id.trim()).filter(Boolean))
  if (ids.size === 0) return listMainCharacters(connection, projectId)
  return [...ids]
    .map((id) => findProjectCharacter(connection, projectId, id))
    .filter((character) => character !== null)
    .map(({ id, name }) => ({ assetId: id, name }))
}

/** All assets that the chapter mentions, whoever said so. */
export const listMentionedIds = (connection: Connection, projectId: string, chapterId: string): string[] =>
  statement(
    connection,
    `SELECT DISTINCT asset_id AS id FROM asset_mentions
     WHERE project_id = ? AND chapter_id = ? AND deleted_at IS NULL`,
  )
    .all(projectId, chapterId)
    .map((row) => (row as { id: string }).id)

const listMainCharacters = (connection: Connection, projectId: string): PresentCharacter[] =>
  statement(
    connection,
    `SELECT id AS assetId, name FROM (${selectInProject('id, name, type, importance')})
     WHERE type = 'character' ORDER BY importance DESC, id LIMIT ${MAX_PRESENT_CHARACTERS}`,
  ).all({ projectId }) as PresentCharacter[]
