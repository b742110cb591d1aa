/** Per account database and object, the end of the chain of its operations. */
const chains = new WeakMap<object, Map<string, Promise<void>>>()

/**
 * Runs `operation` once everything begun earlier on the same stored object has settled. An upload, a deletion
 * and a new cover with the same bytes would otherwise undo each other.
 */
export function withMediaObjectOperation<T>(
  owner: object,
  storageKey: string,
  operation: () => Promise<T>,
): Promise<T> {
  let tails = chains.get(owner)
  if (!tails) chains.set(owner, (tails = new Map<string, Promise<void>>()))
  const result = (tails.get(storageKey) ?? Promise.resolve()).then(operation)
  const tail = result
    .then(
      () => {},
      () => {},
    )
    .finally(() => {
      if (tails.get(storageKey) === tail) tails.delete(storageKey)
    })
  tails.set(storageKey, tail)
  return result
}
