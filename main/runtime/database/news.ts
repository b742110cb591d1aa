import type { Database } from 'better-sqlite3'
import type { DataChange, DataKind } from '../../../shared/requests/index.ts'
import { definePorts } from '../ports.ts'

// Whoever writes says what pages show of it, and every window hears of that once it is kept. So nobody has to
// remember the windows, and none of them reads anew what has not changed.

type Noted = readonly [projectId: string | null, kind: DataKind]

const newsPorts = definePorts({ announceChange: (_change: DataChange): void => {} })
export const connectNews = newsPorts.connect

/** What the write that is running has touched so far. */
const touched = new WeakMap<Database, Noted[]>()

/** Call it in the write itself. The recorders of synced rows do; any other write of what pages show calls it. */
export function noteChange(connection: Database, projectId: string | null, kind: DataKind): void {
  const noted = touched.get(connection)
  const last = noted?.at(-1)
  if (last?.[0] !== projectId || last[1] !== kind) noted?.push([projectId, kind])
}

/** The result takes back what is noted from now on, for a transaction that is rolled back. */
export function beginNoting(connection: Database): () => void {
  const noted = touched.get(connection)
  const kept = noted?.length ?? 0
  return () => void noted?.splice(kept)
}

/** Called before a write. The result announces what of it was kept, also when it failed halfway. */
export function listenToWrite(connection: Database): () => void {
  const noted: Noted[] = []
  touched.set(connection, noted)
  return () => {
    touched.delete(connection)
    if (noted.length) for (const change of byNovel(noted)) newsPorts.ports.announceChange(change)
  }
}

/** What may belong to any novel is said once, and not again for each. */
function byNovel(noted: readonly Noted[]): DataChange[] {
  const anywhere = new Set(noted.filter(([projectId]) => projectId === null).map(([, kind]) => kind))
  const novels = new Map<string | null, Set<DataKind>>(anywhere.size ? [[null, anywhere]] : [])
  for (const [projectId, kind] of noted) {
    if (anywhere.has(kind)) continue
    const kinds = novels.get(projectId)
    if (kinds) kinds.add(kind)
    else novels.set(projectId, new Set([kind]))
  }
  return [...novels].map(([projectId, kinds]) => ({ projectId, kinds: [...kinds] }))
}
