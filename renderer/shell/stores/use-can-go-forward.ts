import { useRouter } from '@tanstack/react-router'
import { useEffect, useState } from 'react'

/** Positions in the page's history: where it stands, and the last one that a step forward could reach. */
interface HistoryCursor {
  current: number
  last: number
}

/** A new place cuts off whatever lay ahead; every other move keeps it. */
export function moveCursor({ last }: HistoryCursor, kind: string, position: number): HistoryCursor {
  return { current: position, last: kind === 'PUSH' ? position : Math.max(last, position) }
}

/** Whether a step forward leads anywhere. The browser does not say, so it is remembered from each move. */
export function useCanGoForward(): boolean {
  const { history } = useRouter()
  const [cursor, setCursor] = useState<HistoryCursor>(() => {
    const position = history.location.state.__TSR_index
    return { current: position, last: position }
  })
  useEffect(
    () =>
      history.subscribe(({ action, location }) =>
        setCursor((before) => moveCursor(before, action.type, location.state.__TSR_index)),
      ),
    [history],
  )
  return cursor.current < cursor.last
}
