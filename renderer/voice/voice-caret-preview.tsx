import { type CSSProperties, useLayoutEffect, useRef } from 'react'
import { createPortal } from 'react-dom'

const CARET_HEIGHT = 18
const FONT = ['fontFamily', 'fontSize', 'fontWeight', 'fontStyle', 'lineHeight', 'letterSpacing'] as const

interface VoiceCaretPreviewProps {
  text: string
  /** A selector of the field in which they will stand. While the caret is in another one, they show nowhere. */
  field: string
}

/** Words that may still change, where they will stand: they go on in the caret's line and wrap under its text. */
export function VoiceCaretPreview({ text, field }: VoiceCaretPreviewProps) {
  const layer = useRef<HTMLDivElement>(null)
  const isShown = text !== ''
  useLayoutEffect(() => {
    if (!isShown) return undefined
    let frame = 0
    const place = () => {
      const style = getCaretStyle(field)
      if (layer.current) Object.assign(layer.current.style, style ?? { visibility: 'hidden' })
    }
    const placeSoon = () => {
      cancelAnimationFrame(frame)
      frame = requestAnimationFrame(place)
    }
    place()
    document.addEventListener('scroll', placeSoon, true)
    window.addEventListener('resize', placeSoon)
    return () => {
      cancelAnimationFrame(frame)
      document.removeEventListener('scroll', placeSoon, true)
      window.removeEventListener('resize', placeSoon)
    }
  }, [isShown, field])
  if (!isShown) return null
  return createPortal(
    <div
      ref={layer}
      role="status"
      className="pointer-events-none fixed z-50 whitespace-pre-wrap text-(--color-text-secondary)"
    >
      {text}
    </div>,
    document.body,
  )
}

/** Undefined without a caret there. */
function getCaretStyle(field: string): CSSProperties | undefined {
  const selection = getSelection()
  if (!selection?.rangeCount) return undefined
  const range = selection.getRangeAt(0).cloneRange()
  range.collapse(false)
  const { endContainer } = range
  const element = endContainer instanceof Element ? endContainer : endContainer.parentElement
  if (!element?.closest(field)) return undefined
  const box = range.getBoundingClientRect()
  const caret = box.height || box.left || box.top ? box : element.getBoundingClientRect()
  const block = (element.closest('p, li, [contenteditable=true]') ?? element).getBoundingClientRect()
  const style = getComputedStyle(element)
  return {
    ...Object.fromEntries(FONT.map((name) => [name, style[name]])),
    visibility: 'visible',
    left: `${block.left}px`,
    top: `${alignPreviewLineTop(caret.top, box.height || CARET_HEIGHT, style.lineHeight)}px`,
    width: `${Math.max(block.width, 1)}px`,
    textIndent: `${Math.min(Math.max(caret.left - block.left, 0), block.width)}px`,
  }
}

/** A caret is lower than its line, in whose middle it stands. */
export function alignPreviewLineTop(caretTop: number, caretHeight: number, lineHeight: string): number {
  const height = lineHeight.endsWith('px') ? Number.parseFloat(lineHeight) : Number.NaN
  return height > caretHeight ? caretTop - (height - caretHeight) / 2 : caretTop
}
