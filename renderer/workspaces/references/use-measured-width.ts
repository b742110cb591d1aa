import { type RefCallback, useCallback, useState } from 'react'
import { observeResize } from '../../kit/index.ts'

/** How wide the element with this `ref` is, in whole pixels; 0 before that is known. */
export function useMeasuredWidth(): [RefCallback<Element>, number] {
  const [width, setWidth] = useState(0)
  const measure = useCallback(
    (element: Element | null) =>
      element ? observeResize(element, () => setWidth(Math.round(element.clientWidth))) : undefined,
    [],
  )
  return [measure, width]
}
