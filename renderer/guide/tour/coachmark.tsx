/*
 * Draws a ring around the target of a tour's step and a card with the step's words beside it. The
 * card is rendered transparent at first and measured; placeTooltip then turns its size, the ring
 * and the window into a position. With the first real size the focus moves too, to the button that
 * leads on or into the target.
 */
import { type CSSProperties, useId, useLayoutEffect, useRef, useState } from 'react'
import { Button, observeResize, Text } from '../../kit/index.ts'
import { formatChord, PALETTE_CHORD, useTranslation } from '../../shell/index.ts'
import { placeTooltip, type Rect, type Size } from './place-tooltip.ts'
import type { TourStep } from './tours.ts'

/**
 * A target at x 100 and 50 wide gets a ring that starts at 94 and is 62 wide.
 */
const RING_PX = 6
const FOCUSABLE = 'button, a[href], input, textarea, select, [tabindex]:not([tabindex="-1"])'

interface CoachmarkProps {
  step: TourStep
  target: HTMLElement
  rect: Rect
  number: number
  total: number
  onNext: () => void
  onEnd: () => void
}

/** A ring around what a tour speaks of, and the words beside it. */
export function Coachmark({ step, target, rect, number, total, onNext, onEnd }: CoachmarkProps) {
  const { t } = useTranslation()
  const titleId = useId()
  const card = useRef<HTMLDivElement>(null)
  const [size, setSize] = useState<Size>()
  // In the other mode the card has no button to lead on, as the tour waits for the author to act
  // on the target.
  const isRead = step.mode === 'next'
  useLayoutEffect(() => {
    const element = card.current
    if (!element) return undefined
    // Starts at false again whenever the mode or the target changes. So the focus moves once for
    // these, and later changes of the card's size only place it anew.
    let isShown = false
    return observeResize(element, () => {
      const { offsetWidth: width, offsetHeight: height } = element
      // Without a width the card isn't laid out yet. Leaving here keeps `isShown` false, so a
      // later report can still place it and move the focus.
      if (width === 0) return
      setSize({ width, height })
      if (isShown) return
      isShown = true
      // By the keyboard the next thing to do is one press away.
      const next = isRead ? element.querySelector<HTMLElement>('[data-tour-next]') : focusableIn(target)
      // Otherwise the browser could scroll to the focused element and move the page under the
      // ring.
      next?.focus({ preventScroll: true })
    })
  }, [isRead, target])

  // This box, not `rect`, goes to placeTooltip, so the gap to the card is counted from the ring.
  const ring = {
    x: rect.x - RING_PX,
    y: rect.y - RING_PX,
    width: rect.width + 2 * RING_PX,
    height: rect.height + 2 * RING_PX,
  }
  const viewport = { width: window.innerWidth, height: window.innerHeight }
  // Hidden in any other way, it could not take the focus.
  const place: CSSProperties = size ? placeTooltip(ring, size, viewport, step.placement) : { opacity: 0 }
  return (
    <>
      <div
        aria-hidden="true"
        className="fixed rounded-(--radius-element) outline-2 outline-(--color-accent)"
        style={{ left: ring.x, top: ring.y, width: ring.width, height: ring.height }}
      />
      <div
        ref={card}
        role="group"
        aria-labelledby={titleId}
        aria-live="polite"
        className="pointer-events-auto fixed flex w-80 flex-col gap-1 rounded-(--radius-container) bg-(--color-background-popover) p-4 text-(--color-text-primary) shadow-(--shadow-med)"
        style={{ left: place.left, top: place.top, opacity: place.opacity }}
      >
        <p id={titleId} className="font-semibold">
          {t(step.titleKey)}
        </p>
        <p>{t(step.bodyKey, { keys: formatChord(PALETTE_CHORD) })}</p>
        <div className="-me-1 -mb-1 mt-2 flex items-center gap-0.5">
          <Text type="supporting" className="grow tabular-nums">
            {t('tour.step', { current: number, total })}
          </Text>
          <Button variant="ghost" size="sm" label={t('tour.end')} onClick={onEnd} />
          {isRead && (
            <Button
              variant="primary"
              size="sm"
              data-tour-next=""
              label={t(number === total ? 'tour.done' : 'tour.next')}
              onClick={onNext}
            />
          )}
        </div>
      </div>
    </>
  )
}

/**
 * The element itself comes first, then the first match within it in document order, or null if
 * there is none. RunningTour uses it too, to hand the focus back when a tour ends.
 */
export const focusableIn = (element: HTMLElement): HTMLElement | null =>
  element.matches(FOCUSABLE) ? element : element.querySelector<HTMLElement>(FOCUSABLE)
