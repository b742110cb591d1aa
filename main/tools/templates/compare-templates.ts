/*
 * Walks two versions of a template side by side and collects the places where a text or figure
 * differs. Lists are matched by id or key before their items are compared, so an item that has
 * merely moved yields no change.
 */
import type { ChangedPart } from '../../../shared/assistant/index.ts'
import { isRecord } from '../../../shared/json.ts'
import type { TemplateContent } from '../../../shared/templates/index.ts'

/** Every text and figure that a change touches, by its place in the template as it will be. */
export function compareTemplates(before: TemplateContent, after: TemplateContent): ChangedPart[] {
  const parts: ChangedPart[] = []
  const visit = (old: unknown, now: unknown, path: ChangedPart['path']) => {
    if (Array.isArray(old ?? now) || Array.isArray(now)) {
      const known = Array.isArray(old) ? (old as unknown[]) : []
      const left = new Set(known)
      for (const [index, item] of (Array.isArray(now) ? (now as unknown[]) : []).entries()) {
        // An item with an unknown key has no counterpart, so everything in it counts as added.
        const same = counterpart(known, item, index)
        left.delete(same)
        visit(same, item, [...path, index])
      }
      // What was not matched is gone. Its path uses the old position, as it has none in the new
      // list.
      for (const gone of left) visit(gone, undefined, [...path, known.indexOf(gone)])
    } else if (isRecord(old) || isRecord(now)) {
      const [one, other] = [old, now].map((value) => (isRecord(value) ? value : {})) as [
        Record<string, unknown>,
        Record<string, unknown>,
      ]
      for (const field of new Set([...Object.keys(one), ...Object.keys(other)]))
        // An id says nothing to an author.
        if (field !== 'id') visit(one[field], other[field], [...path, field])
    } else if (old !== now) {
      parts.push({ path, before: textOf(old), after: textOf(now) })
    }
  }
  visit(before, after, [])
  return parts
}

const textOf = (value: unknown): string =>
  typeof value === 'string' ? value : value === undefined ? '' : JSON.stringify(value)

/** What has an id is the same wherever it stands now. */
function counterpart(list: readonly unknown[], item: unknown, index: number): unknown {
  const keyOf = (value: unknown) => (isRecord(value) ? (value.id ?? value.key) : undefined)
  const key = keyOf(item)
  // Without a key, position decides: inserting at the front makes all later items differ.
  return key === undefined ? list[index] : list.find((known) => keyOf(known) === key)
}
