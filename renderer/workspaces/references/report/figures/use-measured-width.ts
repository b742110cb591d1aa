import { type RefObject, useLayoutEffect, useRef, useState } from 'react'
import { observeResize } from '../../../../kit/index.ts'

/** How wide an element is, in whole pixels; 0 before that is known. */
export function useMeasuredWidth<Measured extends Element>(): [RefObject<Measured | null>, number] {
  const element = useRef<Measured>(null)
  const [width, setWidth] = useState(0)
  useLayoutEffect(() => {
    const { current } = element
    return current ? observeResize(current, () => setWidth(Math.round(current.clientWidth))) : undefined
  }, [])
  return [element, width]
}
