import { type FocusEvent, type MouseEvent, useCallback, useEffect, useRef, useState } from 'react'
import type { AiAgentTaskReference } from '../../../shared/assistant/index.ts'
import { AnchoredTooltip } from '../../shell/index.ts'
import { ReferencePreview } from './reference-preview.tsx'

/** How long the pointer may take from a chip to its card. */
const LINGER_MS = 100

/** For the element around a text with chips: shows what stands behind the one that the author looks at. */
export function useReferenceCard() {
  const [chip, setChip] = useState<HTMLElement | null>(null)
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined)
  useEffect(() => () => clearTimeout(timer.current), [])
  const open = ({ target }: MouseEvent | FocusEvent) => {
    const found = target instanceof Element ? target.closest<HTMLElement>('[data-tag-ref]') : null
    if (!found) return
    clearTimeout(timer.current)
    setChip(found)
  }
  const close = useCallback(() => {
    clearTimeout(timer.current)
    setChip(null)
  }, [])
  const closeSoon = () => {
    clearTimeout(timer.current)
    timer.current = setTimeout(close, LINGER_MS)
  }
  return {
    close,
    handlers: { onMouseOver: open, onMouseOut: closeSoon, onFocus: open, onBlur: closeSoon, onClick: open },
    card: chip && (
      <AnchoredTooltip
        target={chip}
        onClose={close}
        onHoverChange={(isHovered) => (isHovered ? clearTimeout(timer.current) : closeSoon())}
      >
        <ReferencePreview reference={JSON.parse(chip.dataset.tagRef!) as AiAgentTaskReference} />
      </AnchoredTooltip>
    ),
  }
}
