import { createContext, type ReactNode, useContext, useEffect, useRef } from 'react'

export interface Reveal {
  itemId: string
  /** Grows with every request. */
  version: number
}

/** The call of an answer that the author has asked to see. */
export const RevealContext = createContext<Reveal | null>(null)

/** For all that opens inside: the request because of which it has to, 0 when there is none. */
export const OpenRequestContext = createContext(0)

/** Around steps that are folded away: they open when one of them is asked for. */
export function FoldedSteps({ items, children }: { items: readonly { id: string }[]; children: ReactNode }) {
  const reveal = useContext(RevealContext)
  const isAsked = items.some(({ id }) => id === reveal?.itemId)
  return <OpenRequestContext value={isAsked && reveal ? reveal.version : 0}>{children}</OpenRequestContext>
}

/** Around one call. When the author asks for it, it opens, comes into sight and takes the focus. */
export function RevealTarget({ itemId, children }: { itemId: string; children: ReactNode }) {
  const reveal = useContext(RevealContext)
  const request = reveal?.itemId === itemId ? reveal.version : 0
  const target = useRef<HTMLDivElement>(null)
  useEffect(() => {
    if (!request) return
    target.current?.focus({ preventScroll: true })
    target.current?.scrollIntoView({ block: 'center' })
  }, [request])
  return (
    <div ref={target} tabIndex={-1} className="outline-none">
      <OpenRequestContext value={request}>{children}</OpenRequestContext>
    </div>
  )
}
