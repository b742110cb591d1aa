import { type RefObject, useEffect, useRef, useState } from 'react'
import { Tooltip } from '../../../kit/index.ts'
import { cn, useTranslation } from '../../../shell/index.ts'
import { useReducedMotion } from '../text/reveal.ts'
import { type AuthoredTurnAnchor, chooseActiveAuthoredTurnIndex, nextFocusIndex } from './authored-turns.ts'

/** With fewer turns the conversation is its own map. */
const FIRST_USEFUL = 3
/** More lines could not be told apart; those around the reader are shown. */
const MOST = 24
/** How far down in the pane somebody reads, as a part of its height. */
const READING_LINE = 0.3
const LOOK_INTERVAL_MS = 150

interface AuthoredTurnNavigatorProps {
  anchors: readonly AuthoredTurnAnchor[]
  scroller: RefObject<HTMLElement | null>
}

/** A line for everything that the author has said, to go back to it. */
export function AuthoredTurnNavigator({ anchors, scroller }: AuthoredTurnNavigatorProps) {
  const { t } = useTranslation()
  const reducedMotion = useReducedMotion()
  const active = useActiveTurn(anchors, scroller)
  const list = useRef<HTMLOListElement>(null)
  if (anchors.length < FIRST_USEFUL) return null
  const start = Math.max(0, Math.min(active - MOST / 2, anchors.length - MOST))

  function activate(index: number): void {
    const target = document.getElementById(anchors[index]?.targetId ?? '')
    target?.scrollIntoView({ block: 'start', behavior: reducedMotion ? 'instant' : 'smooth' })
  }

  return (
    <nav
      aria-label={t('ai.assistant.turnNavigator')}
      // As wide as what is free beside the words.
      className="absolute inset-y-0 start-0 flex w-4 flex-col justify-center in-data-centered:w-6"
    >
      <ol ref={list} className="flex max-h-full flex-col">
        {anchors.slice(start, start + MOST).map(({ targetId, preview }, place) => {
          const index = start + place
          const isActive = index === active
          return (
            <li key={targetId} className="flex h-6 min-h-2.5 shrink">
              <Tooltip content={preview} placement="end">
                <button
                  type="button"
                  aria-label={preview}
                  aria-current={isActive || undefined}
                  tabIndex={isActive ? 0 : -1}
                  onClick={() => activate(index)}
                  onKeyDown={(event) => {
                    const next = nextFocusIndex(index, event.key, anchors.length)
                    if (next === null) return
                    event.preventDefault()
                    activate(next)
                    list.current?.querySelectorAll('button')[next - start]?.focus({ preventScroll: true })
                  }}
                  className="group flex w-full items-center ps-0.5 -outline-offset-1"
                >
                  <span
                    // Any longer, it would be a dash before the words beside it.
                    className={cn(
                      'h-0.5 w-1.5 rounded-full bg-(--color-border-emphasized) group-hover:w-2 group-hover:bg-(--color-accent)',
                      isActive && 'w-2 bg-(--color-accent)',
                    )}
                  />
                </button>
              </Tooltip>
            </li>
          )
        })}
      </ol>
    </nav>
  )
}

/** The turn that is being read, which changes while the transcript is scrolled. */
function useActiveTurn(
  anchors: readonly AuthoredTurnAnchor[],
  scroller: RefObject<HTMLElement | null>,
): number {
  const [active, setActive] = useState(anchors.length - 1)
  useEffect(() => {
    const element = scroller.current
    if (!element || anchors.length < FIRST_USEFUL) return undefined
    let timer: ReturnType<typeof setTimeout> | undefined
    const look = () => {
      timer = undefined
      const { top, height } = element.getBoundingClientRect()
      // What is not drawn yet stands above the rest.
      const tops = anchors.map(
        ({ targetId }) => document.getElementById(targetId)?.getBoundingClientRect().top ?? -Infinity,
      )
      setActive(chooseActiveAuthoredTurnIndex(tops, top + height * READING_LINE))
    }
    // An answer that is followed scrolls with every line.
    const lookSoon = () => (timer ??= setTimeout(look, LOOK_INTERVAL_MS))
    lookSoon()
    element.addEventListener('scroll', lookSoon, { passive: true })
    return () => {
      element.removeEventListener('scroll', lookSoon)
      clearTimeout(timer)
    }
  }, [anchors, scroller])
  return Math.min(active, anchors.length - 1)
}
