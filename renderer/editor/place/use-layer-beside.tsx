import { useLayoutEffect, useRef } from 'react'
import { useLayer } from '../../kit/index.ts'

type Box = Pick<DOMRect, 'left' | 'top' | 'width' | 'height'>

/**
 * A layer beside words of the prose, whose box in the window is given. It goes along when the prose is scrolled, and leaves the
 * caret where it is. `anchor` belongs among the children of the editor.
 */
export function useLayerBeside(box: Box | undefined) {
  const anchor = useRef<HTMLSpanElement>(null)
  const { ref, show, hide, render } = useLayer()
  const isPlaced = box !== undefined
  useLayoutEffect(() => {
    const words = anchor.current
    const scroller = words?.parentElement
    if (!box || !words || !scroller) return
    const origin = scroller.getBoundingClientRect()
    Object.assign(words.style, {
      left: `${box.left - origin.left + scroller.scrollLeft}px`,
      top: `${box.top - origin.top + scroller.scrollTop}px`,
      width: `${box.width}px`,
      height: `${box.height}px`,
    })
  }, [box])
  useLayoutEffect(() => {
    if (!isPlaced) return undefined
    ref(anchor.current)
    show()
    return () => {
      hide()
      ref(null)
    }
  }, [isPlaced, ref, show, hide])
  return {
    anchor: <span ref={anchor} aria-hidden="true" className="pointer-events-none absolute" />,
    render,
  }
}
