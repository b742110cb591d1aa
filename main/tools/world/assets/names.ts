/*
 * Guards the names of a novel's assets, comparing them in the form that comparableName gives. Both
 * checks read the stored names once through knownNames, gather the names of the batch in a set of
 * their own, and throw DUPLICATE_ASSET at the first clash. Neither writes anything, so a caller
 * has to run them again right before it writes.
 */
import { DocumentError } from '../../../assistant/calls/index.ts'
import type { ToolScope } from '../../../assistant/index.ts'
import type { Connection } from '../../../runtime/index.ts'
import { comparableName, selectInProject } from '../../../story/index.ts'

/** What the assistant makes in one call the author can still take in. */
export const MAX_ASSETS_PER_TOOL_CALL = 6

/** Refuses new assets that the novel has already, or that are named alike. */
export function assertAssetBatchNames(
  connection: Connection,
  projectId: string,
  assets: readonly { name?: string | null }[],
  language: ToolScope['language'],
): void {
  // Both wordings are built on each call, but just the one in the scope's language is thrown.
  const refuseIn = (chinese: string, english: string) => refuse(language === 'zh-CN' ? chinese : english)
  if (assets.length > MAX_ASSETS_PER_TOOL_CALL)
    refuseIn(
      `单次最多创建 ${MAX_ASSETS_PER_TOOL_CALL} 个资产；请分批完成，保留完整设定。`,
      `One call creates up to ${MAX_ASSETS_PER_TOOL_CALL} assets. Make several calls, and shorten nothing.`,
    )
  const known = knownNames(connection, projectId)
  const named = new Set<string>()
  for (const { name } of assets) {
    const comparable = comparableName(name!)
    if (named.has(comparable))
      refuseIn(
        `资产名称或批内引用重复：${name}。请使用唯一名称和 draftId。`,
        `Two of these assets are called "${name}". Give each a name of its own.`,
      )
    if (known.has(comparable))
      refuseIn(
        `已存在同名资产“${name}”，请检索并复用已有 id，不要重复创建。`,
        `The novel has an asset "${name}" already. Find it with list_assets and use its ref; don't create it again.`,
      )
    // Added after both checks, or each name would clash with itself.
    named.add(comparable)
  }
}

/** Refuses names that another asset has. An asset may change how its own name is written. */
export function assertUniqueUpdateNames(
  connection: Connection,
  projectId: string,
  assets: readonly { id: string; name?: string | null }[],
): void {
  const known = knownNames(connection, projectId)
  const named = new Set<string>()
  for (const { id, name } of assets) {
    if (!name) continue
    const comparable = comparableName(name)
    if (named.has(comparable)) refuse('Repeated asset name in batch.')
    // A name that nobody has falls back to [id] and passes. If it belongs to ['a1'], a1 may keep
    // it and b2 may not. Since these are the stored names, two assets cannot swap theirs in one
    // batch.
    if ((known.get(comparable) ?? [id]).some((other) => other !== id))
      refuse(`The name “${name}” already exists.`)
    named.add(comparable)
  }
}

/**
 * Maps each comparable name to a list of ids, since stored assets may already share one; with a
 * single id per name, the others would go unnoticed.
 */
function knownNames(connection: Connection, projectId: string): Map<string, string[]> {
  const known = new Map<string, string[]>()
  const rows = connection.prepare(selectInProject('id, name')).all({ projectId }) as {
    id: string
    name: string
  }[]
  for (const { id, name } of rows) {
    const comparable = comparableName(name)
    known.set(comparable, [...(known.get(comparable) ?? []), id])
  }
  return known
}

function refuse(message: string): never {
  throw new DocumentError('DUPLICATE_ASSET', message)
}
