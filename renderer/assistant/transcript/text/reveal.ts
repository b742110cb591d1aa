import { useEffect, useRef, useState, useSyncExternalStore } from 'react'
import { drawAside } from '../../../shell/index.ts'

const INTERVAL_MS = 35
const MIN_CHARS_PER_FRAME = 6
/** More than a model says in a moment: the page was away meanwhile, and nobody wants to watch it catch up. */
const LEAP = 1000

interface Reveal {
  displayedText: string
  targetText: string
  isProvisional: boolean
}

/** Half of what is missing, so that the text neither jumps nor falls behind. */
export function nextStreamingTextFrame(displayedText: string, targetText: string): string {
  if (!targetText.startsWith(displayedText)) return targetText
  const missing = targetText.length - displayedText.length
  return targetText.slice(0, displayedText.length + Math.max(MIN_CHARS_PER_FRAME, Math.ceil(missing / 2)))
}

export function shouldAnimateStreamingText({ displayedText, targetText, isProvisional }: Reveal): boolean {
  const missing = targetText.length - displayedText.length
  return isProvisional && missing > 0 && missing <= LEAP && targetText.startsWith(displayedText)
}

/**
 * The part of a growing text to show now. What is there at first, what is final, and a text that took another's place
 * appear at once.
 */
export function useProgressiveStreamingText(
  value: string,
  isProvisional: boolean,
  intervalMs = INTERVAL_MS,
): string {
  const reducedMotion = useReducedMotion()
  const [shown, setShown] = useState(value)
  const isBehind =
    !reducedMotion && shouldAnimateStreamingText({ displayedText: shown, targetText: value, isProvisional })
  if (!isBehind && shown !== value) setShown(value)
  const latest = useRef(value)
  useEffect(() => {
    latest.current = value
  })
  // The text may grow faster than it is revealed; that must not put the next step off.
  useEffect(() => {
    if (!isBehind) return undefined
    return drawAside(() => setShown((before) => nextStreamingTextFrame(before, latest.current)), intervalMs)
  }, [isBehind, shown, intervalMs])
  return isBehind ? shown : value
}

const still = matchMedia('(prefers-reduced-motion: reduce)')

function subscribe(listener: () => void): () => void {
  still.addEventListener('change', listener)
  return () => still.removeEventListener('change', listener)
}

export const useReducedMotion = (): boolean => useSyncExternalStore(subscribe, () => still.matches)
