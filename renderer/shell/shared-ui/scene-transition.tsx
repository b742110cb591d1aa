/*
 * Fades its children from 65 % to full opacity when the key changes, without remounting them;
 * there is no fade for whoever prefers reduced motion.
 */
import { type ReactNode, useLayoutEffect, useRef } from 'react'

interface SceneTransitionProps {
  /** Names the scene: a change of it fades the new one in. */
  transitionKey: string
  children: ReactNode
}

export function SceneTransition({ transitionKey, children }: SceneTransitionProps) {
  const element = useRef<HTMLDivElement>(null)
  const shown = useRef(transitionKey)
  useLayoutEffect(() => {
    // On mount both keys are equal, so the first scene appears without a fade.
    if (shown.current === transitionKey) return undefined
    shown.current = transitionKey
    if (matchMedia('(prefers-reduced-motion: reduce)').matches) return undefined
    const fade = element.current?.animate([{ opacity: 0.65 }, { opacity: 1 }], {
      duration: 180,
      easing: 'cubic-bezier(0.2, 0, 0, 1)',
    })
    // Another change, or unmounting, ends a fade that is still running.
    return () => fade?.cancel()
  }, [transitionKey])
  return (
    <div ref={element} className="flex min-h-0 min-w-0 grow flex-col">
      {children}
    </div>
  )
}
