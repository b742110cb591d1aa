/*
 * Measures what the pet should keep clear of: the line being written, the marked areas of the page
 * and any control beneath the pet. Events only ask for a look, which comes a little later and
 * reads everything afresh from the document. A new result replaces the old one only if a number or
 * flag differs, so most events need not cause a render. The elements are found by their data
 * attributes, which therefore have to match the markup.
 */
import { useEffect, useState } from 'react'
import { observeResize } from '../../kit/index.ts'
import type { Box } from './place.ts'

/** What the pet and its words leave free. */
export interface Surroundings {
  /** The line in which the author writes. */
  line?: Box | undefined
  composer?: Box | undefined
  launcher?: Box | undefined
  /** What nothing stands on. */
  desk?: Box | undefined
  /** The pet lies on something that can be pressed. */
  isOnControl: boolean
}

/** Never on the way of a key. */
const LOOK_AFTER_MS = 250

export function useSurroundings(): Surroundings {
  // Passed uncalled, so that the document is measured for the first render only and not on each
  // one.
  const [surroundings, setSurroundings] = useState<Surroundings>(lookAround)
  useEffect(() => {
    let timer: ReturnType<typeof setTimeout> | undefined
    const look = () => {
      timer = undefined
      const next = lookAround()
      // Each look builds new objects, so they are compared by content. Handing back the known one
      // lets React skip the update.
      setSurroundings((known) => (JSON.stringify(known) === JSON.stringify(next) ? known : next))
    }
    const lookSoon = () => {
      // The first event starts the timer and later ones join it. Steady typing therefore cannot
      // put the look off: it comes 250 ms after the first key.
      timer ??= setTimeout(look, LOOK_AFTER_MS)
    }
    const events = ['selectionchange', 'focusin', 'focusout', 'scroll', 'pointerover'] as const
    // Scrolling inside an element does not bubble, so it is caught on the way down. Removal needs
    // the same flag.
    for (const event of events) document.addEventListener(event, lookSoon, true)
    window.addEventListener('resize', lookSoon)
    const desk = deskOf()
    const endResize = desk && observeResize(desk, look)
    return () => {
      clearTimeout(timer)
      endResize?.()
      for (const event of events) document.removeEventListener(event, lookSoon, true)
      window.removeEventListener('resize', lookSoon)
    }
  }, [])
  return surroundings
}

const deskOf = () => document.querySelector('[data-free-desk]')

const lookAround = (): Surroundings => ({
  line: writtenLine(),
  composer: boxOf(document.querySelector('[data-assistant-composer-area]')),
  launcher: boxOf(document.querySelector('[data-ai-assistant-entry]')),
  desk: boxOf(deskOf()),
  isOnControl: isOnControl(document.querySelector('[data-writing-pet]')),
})

function isOnControl(pet: Element | null): boolean {
  if (!pet) return false
  const { left, top, width, height } = pet.getBoundingClientRect()
  // Nine points, three by three. On a pet of 100 pixels they lie 10, 50 and 90 pixels in, so a
  // control that touches just the rim does not count.
  const parts = [0.1, 0.5, 0.9]
  return parts.some((across) =>
    parts.some((down) =>
      document
        .elementsFromPoint(left + width * across, top + height * down)
        .some((element) => !pet.contains(element) && element.closest('a, button, input, textarea, label')),
    ),
  )
}

function boxOf(element: Element | null): Box | undefined {
  const box = element?.getBoundingClientRect()
  // An element that is not displayed measures 0 and is treated as absent.
  return box?.width ? rounded(box, box) : undefined
}

const rounded = (
  { left, right }: Omit<Box, 'top' | 'bottom'>,
  { top, bottom }: Pick<Box, 'top' | 'bottom'>,
): Box => ({
  left: Math.round(left),
  top: Math.round(top),
  right: Math.round(right),
  bottom: Math.round(bottom),
})

function writtenLine(): Box | undefined {
  const field = document.activeElement
  // The document's selection does not give the place of the caret inside such a field, so the
  // whole field is kept clear.
  if (field?.matches('textarea, input[type="text"]')) return boxOf(field)
  const selection = getSelection()
  const { focusNode, focusOffset = 0 } = selection ?? {}
  // The selection can remain in the text after the focus has gone elsewhere, and then nobody is
  // writing there.
  if (!focusNode || !field?.matches('[contenteditable="true"]') || !field.contains(focusNode))
    return undefined
  // A range without length at the caret. It gives the top and bottom of one line, while the block
  // around it gives left and right, so a long paragraph is not protected as a whole.
  const range = document.createRange()
  range.setStart(focusNode, focusOffset)
  const element = focusNode instanceof Element ? focusNode : focusNode.parentElement
  const block = element?.closest('p, li, h1, h2, h3') ?? element
  if (!block) return undefined
  const box = block.getBoundingClientRect()
  // An empty paragraph has no place between letters.
  return rounded(box, range.getClientRects()[0] ?? box)
}
