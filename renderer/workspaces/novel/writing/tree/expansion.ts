import { useState } from 'react'
import { isRecord, parsedJson } from '../../../../../shared/json.ts'
import { accountStorage } from '../../../../shell/index.ts'

/** Which volumes the author has opened and closed, by `nodeIdOf`; undefined before they touched any. */
export type Expansion = Readonly<Record<string, boolean>> | undefined

const nodeIdOf = (volumeId: string) => `vol:${volumeId}`

/** Until the author decides, the volume they write in is open. One that is made after they decided is open too. */
export function isVolumeOpen(
  expansion: Expansion,
  volumeId: string,
  currentVolumeId: string | undefined,
): boolean {
  if (expansion) return expansion[nodeIdOf(volumeId)] ?? true
  return currentVolumeId === undefined || currentVolumeId === volumeId
}

/** The first decision also keeps every other volume as it is shown at that moment. */
export function toggleVolume(
  expansion: Expansion,
  volumeId: string,
  volumeIds: readonly string[],
  currentVolumeId: string | undefined,
): Record<string, boolean> {
  const isOpen = (id: string) => isVolumeOpen(expansion, id, currentVolumeId)
  const shown = expansion ?? Object.fromEntries(volumeIds.map((id) => [nodeIdOf(id), isOpen(id)]))
  return { ...shown, [nodeIdOf(volumeId)]: !isOpen(volumeId) }
}

/** What the author has opened in one novel, kept for their account. */
export function useVolumeExpansion(projectId: string) {
  const key = `quillVane_tree_collapse_${projectId}`
  const [stored, setStored] = useState(() => ({ key, expansion: readExpansion(key) }))
  // Another novel in the same place: read before anything of it is drawn.
  const current = stored.key === key ? stored : { key, expansion: readExpansion(key) }
  if (current !== stored) setStored(current)
  const setExpansion = (expansion: Record<string, boolean>) => {
    setStored({ key, expansion })
    try {
      accountStorage.setItem(key, JSON.stringify(expansion))
    } catch {
      // It holds until the author leaves.
    }
  }
  return [current.expansion, setExpansion] as const
}

function readExpansion(key: string): Expansion {
  const stored = parsedJson(accountStorage.getItem(key) ?? '')
  if (!isRecord(stored)) return undefined
  return Object.fromEntries(Object.entries(stored).map(([id, isOpen]) => [id, isOpen === true]))
}
