import { type RefObject, useEffect, useRef, useState } from 'react'
import { observeResize } from '../../../kit/index.ts'
import { followMoves, scrollOwnerOf, visiblePartOf } from './scroll-owner.ts'

const LINE_PX = 160

/** Which section is being read. `sectionKeys` are joined by "|"; the first may stand above the others, in the hero. */
export function useReportContents(sectionKeys: string): {
  container: RefObject<HTMLDivElement | null>
  active: string
} {
  const container = useRef<HTMLDivElement>(null)
  const [first = ''] = sectionKeys.split('|')
  const [active, setActive] = useState(first)
  useEffect(() => {
    const { current } = container
    if (!current || !sectionKeys) return
    const owner = scrollOwnerOf(current)
    const surface = owner ?? document.documentElement
    const look = () => {
      const { top, bottom } = visiblePartOf(owner)
      const line = top + Math.min(LINE_PX, (bottom - top) / 4)
      const sections = [...current.querySelectorAll<HTMLElement>('[data-report-section]')]
      const { scrollTop, clientHeight, scrollHeight } = surface
      // The last one may be too short to reach the line.
      const isAtEnd = scrollTop > 0 && Math.ceil(scrollTop) + clientHeight >= scrollHeight
      const read = isAtEnd
        ? sections.at(-1)
        : sections.findLast((section) => section.getBoundingClientRect().top <= line)
      setActive(read?.dataset.reportSection ?? first)
    }
    look()
    const stops = [followMoves(look), observeResize(current, look)]
    return () => {
      for (const stop of stops) stop()
    }
  }, [sectionKeys, first])
  return { container, active }
}
