import { useEffect, type RefObject } from 'react'
import { useLatest } from '../../hooks/latest.ts'

/** Moves focus to its target when the sheets have gone: right after their dialog gave it back to where it was. */
export function useFinalFocus(
  isPresented: boolean,
  targetRef: RefObject<HTMLElement | null> | undefined,
): void {
  const latest = useLatest(targetRef)
  useEffect(() => (isPresented ? () => latest.current?.current?.focus() : undefined), [isPresented, latest])
}
