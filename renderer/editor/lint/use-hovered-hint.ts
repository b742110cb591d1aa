import { type LexicalEditor, mergeRegister } from 'lexical'
import { useEffect, useRef, useState } from 'react'
import { hasAskedForCard } from '../place/mark-card.tsx'
import type { HintUnderPointer } from './lint-session.ts'

/** How long the pointer rests on marked words before they say more. */
const REST_MS = 120

type FindHint = (point: { x: number; y: number }) => HintUnderPointer | undefined

/** The hint on whose words the pointer rests. It stays while the pointer is on its card, also when its mark is gone. */
export function useHoveredHint(editor: LexicalEditor, find: FindHint) {
  const [hovered, setHovered] = useState<HintUnderPointer>()
  const [pointer] = useState(() => followPointer(setHovered))
  const latest = useRef(find)
  useEffect(() => {
    latest.current = find
  })
  useEffect(() => {
    const move = ({ clientX: x, clientY: y, buttons }: PointerEvent) =>
      pointer.restsOn(() =>
        buttons === 0 && !hasAskedForCard(editor) ? latest.current({ x, y }) : undefined,
      )
    const leave = () => pointer.restsOn(() => undefined)
    return mergeRegister(
      pointer.stop,
      editor.registerRootListener((root) => {
        root?.addEventListener('pointermove', move)
        root?.addEventListener('pointerleave', leave)
        // Whoever clicks wants the words, or the card that a click opens.
        root?.addEventListener('pointerdown', pointer.close)
        return () => {
          root?.removeEventListener('pointermove', move)
          root?.removeEventListener('pointerleave', leave)
          root?.removeEventListener('pointerdown', pointer.close)
        }
      }),
    )
  }, [editor, pointer])
  return { hovered, close: pointer.close, setOnCard: pointer.setOnCard }
}

function followPointer(show: (hint: HintUnderPointer | undefined) => void) {
  let resting: ReturnType<typeof setTimeout> | undefined
  let isOnCard = false
  const stop = () => clearTimeout(resting)
  const restsOn = (find: () => HintUnderPointer | undefined) => {
    stop()
    resting = setTimeout(() => {
      if (!isOnCard) show(find())
    }, REST_MS)
  }
  return {
    stop,
    restsOn,
    close: () => {
      stop()
      isOnCard = false
      show(undefined)
    },
    setOnCard: (isOn: boolean) => {
      isOnCard = isOn
      if (!isOn) restsOn(() => undefined)
    },
  }
}
