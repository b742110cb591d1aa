import {
  type FocusEvent,
  type KeyboardEvent,
  type MouseEvent,
  useCallback,
  useEffect,
  useRef,
  useState,
} from 'react'
import type { AiAgentTaskReference } from '../../../shared/assistant/index.ts'
import { isImeKeyEvent } from '../../kit/index.ts'
import { AnchoredTooltip } from '../../shell/index.ts'
import { ReferencePreview } from './reference-preview.tsx'

/** How long the pointer may take from a chip to its card. */
const LINGER_MS = 100

const chipOf = (target: EventTarget) =>
  target instanceof Element ? target.closest<HTMLElement>('[data-tag-ref]') : null
const referenceOf = (chip: HTMLElement) => JSON.parse(chip.dataset.tagRef!) as AiAgentTaskReference

/**
 * For the element around a text with chips: shows what stands behind the one that the author looks at. `onPress` opens it,
 * and answers false where it can't.
 */
export function useReferenceCard(onPress: (reference: AiAgentTaskReference) => boolean = () => false) {
  const [chip, setChip] = useState<HTMLElement | null>(null)
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined)
  useEffect(() => () => clearTimeout(timer.current), [])
  const open = ({ target }: MouseEvent | FocusEvent) => {
    const found = chipOf(target)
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
  const press = (event: MouseEvent | KeyboardEvent) => {
    const pressed = chipOf(event.target)
    if (pressed && onPress(referenceOf(pressed))) close()
    else if (event.type === 'click') open(event as MouseEvent)
  }
  return {
    close,
    handlers: {
      onMouseOver: open,
      onMouseOut: closeSoon,
      onFocus: open,
      onBlur: closeSoon,
      onClick: press,
      onKeyDown: (event: KeyboardEvent) => {
        if (event.key === 'Enter' && !isImeKeyEvent(event)) press(event)
      },
    },
    card: chip && (
      <AnchoredTooltip
        target={chip}
        onClose={close}
        onHoverChange={(isHovered) => (isHovered ? clearTimeout(timer.current) : closeSoon())}
      >
        <ReferencePreview reference={referenceOf(chip)} />
      </AnchoredTooltip>
    ),
  }
}
