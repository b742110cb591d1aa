import { asObject } from '../../../shared/assistant/tool-input/index.ts'
import {
  enqueueToolObservation,
  type HandleScope,
  observeObject,
  resolveMention,
} from '../../assistant/calls/index.ts'
import type { ToolScope } from '../../assistant/index.ts'
import type { Connection } from '../../runtime/index.ts'
import { genreIn } from '../world/novels/genre.ts'
import type { ToolDefinition } from './tool.ts'

/** Objects that a model names by handle, each with the table in which its version stands, if it has one. */
const VERSIONED = {
  project: 'projects',
  asset: 'assets',
  volume: 'outline_nodes',
  chapter: 'chapters',
  plotline: 'plotlines',
  relationship: null,
  skill: null,
  memory: null,
} as const

export type ObservedKind = keyof typeof VERSIONED
type Fields = Record<string, unknown>

/** Members that no model needs: it would quote them to the author, or use them where a handle is wanted. */
const HIDDEN: ReadonlySet<string> = new Set([
  'id',
  'version',
  'revision',
  'operationId',
  'projectId',
  'bindingId',
  'skillId',
  'bodyRevision',
  'relationRef',
  'changeId',
  'sourceAssetId',
  'targetAssetId',
])

/**
 * Gives every object of a result its handle, and the model a view without ids. The result itself keeps them, for cards
 * and for whoever reads it later.
 */
export async function observeToolResult(
  scope: ToolScope,
  { observes: kind }: ToolDefinition,
  result: unknown,
): Promise<unknown> {
  const fields = asObject(result)
  if (!fields || fields.ok === false || !kind) return result
  const observed = await enqueueToolObservation(scope, (connection) => {
    const register = (item: unknown) => registered(connection, scope, kind, item)
    return Array.isArray(fields.items)
      ? { ...fields, items: fields.items.map(register) }
      : (register(fields) as Fields)
  })
  return { ...observed, modelView: withoutIds(observed, scope.language) }
}

function registered(connection: Connection, scope: HandleScope, kind: ObservedKind, item: unknown): unknown {
  const fields = asObject(item)
  const id = fields?.id ?? (kind === 'project' ? fields?.projectId : undefined)
  if (!fields || typeof id !== 'string' || fields.deleted === true) return item
  const version = fields.version ?? fields.revision ?? storedVersion(connection, kind, id)
  if (typeof version !== 'string' && typeof version !== 'number') return item
  return { ref: observeObject(connection, scope, kind, id, version), ...fields }
}

function storedVersion(connection: Connection, kind: ObservedKind, id: string): unknown {
  const table = VERSIONED[kind]
  return table && connection.prepare(`SELECT version FROM ${table} WHERE id = ?`).pluck().get(id)
}

/** Genres go by their names in the language that the model is spoken to. */
export function withoutIds(value: unknown, language: ToolScope['language']): unknown {
  if (Array.isArray(value)) return value.map((item) => withoutIds(item, language))
  const fields = asObject(value)
  if (!fields) return value
  const shown = Object.entries(fields).filter(([name]) => !HIDDEN.has(name))
  return Object.fromEntries(
    shown.map(([name, member]) => [
      name,
      name === 'genre' && typeof member === 'string'
        ? genreIn(language, member)
        : withoutIds(member, language),
    ]),
  )
}

/**
 * The input as the tool's body wants it: ids where the model has sent handles. What it reads it may know only by name yet,
 * because its author has pointed at it.
 */
export function resolveReadHandles(
  connection: Connection,
  scope: HandleScope,
  { handles = {} }: ToolDefinition,
  input: unknown,
): unknown {
  const fields = asObject(input)
  if (!fields) return input
  const resolved = Object.entries(handles).flatMap(([name, kind]) => {
    const value = fields[name]
    const idOf = (handle: string) => resolveMention(connection, scope, handle, kind)
    if (typeof value === 'string') return [[name, idOf(value)]]
    return Array.isArray(value) ? [[name, value.map(String).map(idOf)]] : []
  })
  return { ...fields, ...Object.fromEntries(resolved) }
}
