import { useCallback, useRef, useState, type RefCallback } from 'react'
import { observeResize } from '../hooks/resize.ts'
import { contentBox } from './cut-off.ts'

interface Truncation {
  isTruncated: boolean
  fullText: string
}

const WHOLE: Truncation = { isTruncated: false, fullText: '' }

/** Tells whether the element bound by `ref` is cut off at `maxLines`, measured when its size or its text changes. */
export function useTruncation({
  maxLines,
}: {
  maxLines: number
}): Truncation & { ref: RefCallback<HTMLElement> } {
  const [truncation, setTruncation] = useState(WHOLE)
  const release = useRef<(() => void) | undefined>(undefined)

  const ref = useCallback(
    (element: HTMLElement | null) => {
      release.current?.()
      release.current = undefined
      if (!element || maxLines === 0) {
        setTruncation(WHOLE)
        return
      }
      release.current = observeText(element, () => {
        const next = { isTruncated: isCutOff(element, maxLines), fullText: element.textContent }
        setTruncation((last) =>
          last.isTruncated === next.isTruncated && last.fullText === next.fullText ? last : next,
        )
      })
    },
    [maxLines],
  )

  return { ref, ...truncation }
}

/** A clamped box often keeps its size while its text changes, or while the face arrives that it is set in. */
function observeText(element: HTMLElement, measure: () => void): () => void {
  const faces = document.fonts
  const mutations = new MutationObserver(measure)
  mutations.observe(element, { characterData: true, childList: true, subtree: true })
  faces?.addEventListener('loadingdone', measure)
  const endResize = observeResize(element, measure)
  return () => {
    endResize()
    faces?.removeEventListener('loadingdone', measure)
    mutations.disconnect()
  }
}

function isCutOff(element: HTMLElement, maxLines: number): boolean {
  if (maxLines === 1) return element.scrollWidth > element.offsetWidth
  // A clamped box reports its clamped scroll height in some layouts; a range over its contents does not.
  return (contentBox(element)?.height ?? element.scrollHeight) > element.offsetHeight
}
