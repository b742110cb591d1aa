/*
 * Measures the screen boxes of the line being written in, the composer and the launcher, and hands
 * them to a component as state. Focus, selection, scroll and resize events only ask for a look;
 * one shared timer turns a burst of them into a single measurement. Boxes are in viewport
 * coordinates, which is why scrolling counts as a change.
 */
import { useEffect, useState } from 'react'
import type { Box } from './place.ts'

/** What the pet and its words leave free. */
export interface Surroundings {
  /** The line in which the author writes. */
  line?: Box | undefined
  composer?: Box | undefined
  launcher?: Box | undefined
}

/** Never on the way of a key. */
const LOOK_AFTER_MS = 250

export function useSurroundings(): Surroundings {
  const [surroundings, setSurroundings] = useState<Surroundings>(lookAround)
  useEffect(() => {
    let timer: ReturnType<typeof setTimeout> | undefined
    const look = () => {
      timer = undefined
      const next = lookAround()
      // Every look builds new objects, so they are compared as text; returning the known one
      // spares a render.
      setSurroundings((known) => (JSON.stringify(known) === JSON.stringify(next) ? known : next))
    }
    const lookSoon = () => {
      // A running timer is left alone, so steady typing can't put the look off for ever.
      timer ??= setTimeout(look, LOOK_AFTER_MS)
    }
    const events = ['selectionchange', 'focusin', 'focusout', 'scroll'] as const
    // Scroll events of inner elements don't bubble; capturing catches them, and removal needs the
    // same flag.
    for (const event of events) document.addEventListener(event, lookSoon, true)
    window.addEventListener('resize', lookSoon)
    return () => {
      clearTimeout(timer)
      for (const event of events) document.removeEventListener(event, lookSoon, true)
      window.removeEventListener('resize', lookSoon)
    }
  }, [])
  return surroundings
}

const lookAround = (): Surroundings => ({
  line: writtenLine(),
  composer: boxOf(document.querySelector('[data-assistant-composer-area]')),
  launcher: boxOf(document.querySelector('[data-ai-assistant-entry]')),
})

function boxOf(element: Element | null): Box | undefined {
  const box = element?.getBoundingClientRect()
  // An element without width, such as one that isn't displayed, counts as absent.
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
  if (field?.matches('textarea, input[type="text"]')) return boxOf(field)
  const selection = getSelection()
  const { focusNode, focusOffset = 0 } = selection ?? {}
  // A selection outside the focused editor says nothing about where somebody writes.
  if (!focusNode || !field?.matches('[contenteditable="true"]') || !field.contains(focusNode))
    return undefined
  const range = document.createRange()
  range.setStart(focusNode, focusOffset)
  const element = focusNode instanceof Element ? focusNode : focusNode.parentElement
  const block = element?.closest('p, li, h1, h2, h3') ?? element
  if (!block) return undefined
  // Left and right come from the whole block, top and bottom from the caret's line alone.
  const box = block.getBoundingClientRect()
  // An empty paragraph has no place between letters.
  return rounded(box, range.getClientRects()[0] ?? box)
}
