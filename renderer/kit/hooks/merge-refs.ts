import { useMemo, type Ref, type RefCallback } from 'react'

type MaybeRef<Element> = Ref<Element> | undefined

/**
 * One reference that feeds all given ones. A function that answers with a cleanup gets that cleanup when the
 * element goes; every other function is called with nothing, and every holder is emptied.
 */
export function mergeRefs<Element>(...refs: MaybeRef<Element>[]): RefCallback<Element> {
  return (element) => {
    const cleanups = refs.flatMap((ref) => (ref ? [attach(ref, element)] : []))
    if (element === null || cleanups.length === 0) return undefined
    return () => {
      for (const cleanup of cleanups) cleanup()
    }
  }
}

function attach<Element>(ref: NonNullable<Ref<Element>>, element: Element | null): () => void {
  if (typeof ref === 'function') {
    const cleanup = ref(element)
    return typeof cleanup === 'function' ? cleanup : () => void ref(null)
  }
  ref.current = element
  return () => {
    ref.current = null
  }
}

/** `mergeRefs` for render functions: the same function while the references stay the same, so that a render
 * does not detach the element and attach it again. */
export function useMergedRefs<Element>(
  first: MaybeRef<Element>,
  second?: MaybeRef<Element>,
  third?: MaybeRef<Element>,
  fourth?: MaybeRef<Element>,
): RefCallback<Element> {
  return useMemo(() => mergeRefs(first, second, third, fourth), [first, second, third, fourth])
}
