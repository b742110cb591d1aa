import type { StoryEra } from '../../../../shared/story/index.ts'

interface WantedEra {
  /** Absent for a new era. */
  id?: string
  name: string
}

/** What the author has made of the eras as they were `opened`, and what has happened elsewhere to those they left alone. */
export function mergeEras(
  opened: readonly StoryEra[],
  wanted: readonly WantedEra[],
  current: readonly StoryEra[],
): WantedEra[] {
  const openedNames = new Map(opened.map(({ id, name }) => [id, name]))
  const currentNames = new Map(current.map(({ id, name }) => [id, name]))
  const kept = wanted.flatMap(({ id, name }) => {
    if (id === undefined || name !== openedNames.get(id)) return [{ id, name }]
    const currentName = currentNames.get(id)
    return currentName === undefined ? [] : [{ id, name: currentName }]
  })
  const added = current.filter(({ id }) => !openedNames.has(id)).map(({ id, name }) => ({ id, name }))
  return [...kept, ...added]
}
