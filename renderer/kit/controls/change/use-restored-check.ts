import { useEffect, useRef, type RefObject } from 'react'
import { useLatest } from '../../hooks/latest.ts'

/**
 * Answers a function to call when an owner has prevented the default of a checkbox's change. The browser then
 * takes its tick back after React has drawn the owner's value, and the two would disagree from there on: the
 * next press would change nothing.
 */
export function useRestoredCheck(inputRef: RefObject<HTMLInputElement | null>, isChecked: boolean) {
  const latest = useLatest(isChecked)
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined)
  useEffect(() => () => clearTimeout(timer.current), [])
  return () => {
    timer.current = setTimeout(() => {
      if (inputRef.current) inputRef.current.checked = latest.current
    })
  }
}
