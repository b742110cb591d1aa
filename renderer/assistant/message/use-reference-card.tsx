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
import { CommandPreview } from './command-preview.tsx'
import type { InvocableCommand } from './queries.ts'
import { ReferencePreview } from './reference-preview.tsx'

/** How long the pointer may take from a chip to its card. */
const LINGER_MS = 100

const chipOf = (target: EventTarget) =>
  target instanceof Element ? target.closest<HTMLElement>('[data-tag-ref], [data-command-token]') : null
const referenceOf = ({ dataset: { tagRef } }: HTMLElement) =>
  tagRef === undefined ? undefined : (JSON.parse(tagRef) as AiAgentTaskReference)

interface ReferenceCardOptions {
  /** Opens what a chip stands for, and answers false where it can't. */
  onPress?: (reference: AiAgentTaskReference) => boolean
  /** What the command that leads the text may be. */
  commands: readonly InvocableCommand[]
}

/** For the element around a text with chips and a command: shows what stands behind the one that the author looks at. */
export function useReferenceCard({ onPress, commands }: ReferenceCardOptions) {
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
    const reference = pressed && referenceOf(pressed)
    if (reference && onPress?.(reference)) close()
    else if (event.type === 'click') open(event as MouseEvent)
  }
  const reference = chip && referenceOf(chip)
  const command = commands.find(({ name }) => name === chip?.dataset.commandToken)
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
    card: chip && (reference || command) && (
      <AnchoredTooltip
        target={chip}
        onClose={close}
        onHoverChange={(isHovered) => (isHovered ? clearTimeout(timer.current) : closeSoon())}
      >
        {reference ? <ReferencePreview reference={reference} /> : <CommandPreview command={command!} />}
      </AnchoredTooltip>
    ),
  }
}
