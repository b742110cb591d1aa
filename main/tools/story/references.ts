import {
  findMentioned,
  type HandleScope,
  mentionObject,
  resolveMention,
} from '../../assistant/calls/index.ts'
import type { ToolScope } from '../../assistant/index.ts'
import { inBrackets } from '../../prompts/index.ts'
import { type Connection, statement } from '../../runtime/index.ts'
import type { NameOf, StoryObjectKind } from '../../story/index.ts'

// The ledger speaks of things by their ids, models by handles. A handle stands for one kind of thing: that of an event is
// not taken for a character.

/** Fields that hold a reference, or a list of them. */
const REFERENCES: Readonly<Record<string, StoryObjectKind>> = {
  assetRef: 'asset',
  assetId: 'asset',
  characterRef: 'asset',
  appearingAssetRefs: 'asset',
  eventRef: 'event',
  eventRefs: 'event',
  plotlineRef: 'plotline',
  claimRef: 'claim',
  promiseRef: 'promise',
  paysOffPromiseRefs: 'promise',
}

function withReferences(
  value: unknown,
  replace: (kind: StoryObjectKind, ref: string) => string,
  field = '',
): unknown {
  if (Array.isArray(value)) return value.map((item) => withReferences(item, replace, field))
  if (typeof value === 'string') return REFERENCES[field] ? replace(REFERENCES[field], value) : value
  if (typeof value !== 'object' || value === null) return value
  return Object.fromEntries(
    Object.entries(value).map(([name, member]) => [name, withReferences(member, replace, name)]),
  )
}

/** The same record with a handle wherever it names something. */
export function storyContextHandles(connection: Connection, scope: HandleScope, value: unknown): unknown {
  const known = new Map<string, string>()
  return withReferences(value, (kind, id) => {
    const key = `${kind} ${id}`
    const handle = known.get(key) ?? mentionObject(connection, scope, kind, id)
    known.set(key, handle)
    return handle
  })
}

/** The same record as the ledger wants it. */
export const resolveStoryChangeHandles = (
  connection: Connection,
  scope: HandleScope,
  value: unknown,
): unknown => withReferences(value, (kind, handle) => resolveMention(connection, scope, handle.trim(), kind))

/** How refusals call a thing: by its name, and by the handle under which the model knows it. */
export const namesFor =
  (connection: Connection, scope: ToolScope): NameOf =>
  (kind, id, name) => {
    const handle = findMentioned(connection, scope, kind, id)
    if (!handle) return name
    if (!name) return handle
    return name + inBrackets(scope.language, handle)
  }

const TABLES: Record<StoryObjectKind, { table: string; name: string }> = {
  asset: { table: 'assets', name: 'name' },
  event: { table: 'assets', name: 'name' },
  claim: { table: 'visible_story_claims', name: 'claim_text' },
  plotline: { table: 'plotlines', name: 'name' },
  promise: { table: 'visible_plotline_promises', name: 'description' },
}

interface NamedObject {
  kind: StoryObjectKind
  id: string
  name: string
  version: number
  deletedAt: number | null
}

/**
 * Everything that a settlement names, as it is now. An author who approves one has seen these names; when any of it has
 * changed since, nothing is written.
 */
export function readNamedObjects(connection: Connection, changeset: unknown): NamedObject[] {
  const named = new Map<string, readonly [StoryObjectKind, string]>()
  withReferences(changeset, (kind, id) => {
    named.set(`${kind} ${id}`, [kind, id])
    return id
  })
  return [...named.values()].flatMap(([kind, id]) => {
    const { table, name } = TABLES[kind]
    const row = statement(
      connection,
      `SELECT ${name} AS name, version, deleted_at AS deletedAt FROM ${table} WHERE id = ?`,
    ).get(id) as Omit<NamedObject, 'kind' | 'id'> | undefined
    return row ? { kind, id, ...row } : []
  })
}
