import { useLexicalComposerContext } from '@lexical/react/LexicalComposerContext'
import { type LexicalEditor, mergeRegister } from 'lexical'
import { type ReactNode, useEffect, useEffectEvent } from 'react'
import { useLayerDismissal } from '../../kit/index.ts'
import { getLanguage } from '../../shell/index.ts'
import { useLayerBeside } from './use-layer-beside.tsx'

interface MarkCardProps {
  label: string
  /** The marked words, in the window. */
  box: DOMRect
  children: ReactNode
  onClose: () => void
  /** The pointer is on the card, or has left it. Only cards that come by themselves want to know. */
  onHoverChange?: (isHovered: boolean) => void
}

const asked = new WeakSet<LexicalEditor>()

/** Whether a card is open that the author has asked for with a click: none comes by itself meanwhile. */
export const hasAskedForCard = (editor: LexicalEditor): boolean => asked.has(editor)

/**
 * Says more about marked words until the next key or click in the prose, beneath them or above where there is no room. It goes
 * along when the prose is scrolled. The caret stays in the prose, also while the card is used.
 */
export function MarkCard({ label, box, children, onClose, onHoverChange }: MarkCardProps) {
  const { anchor, render } = useLayerBeside(box)
  const [editor] = useLexicalComposerContext()
  const isAskedFor = onHoverChange === undefined
  useEffect(() => {
    if (!isAskedFor) return undefined
    asked.add(editor)
    return () => void asked.delete(editor)
  }, [editor, isAskedFor])
  const close = useEffectEvent(onClose)
  // Whoever writes on looks at other words.
  useEffect(
    () =>
      mergeRegister(
        editor.registerUpdateListener(({ dirtyElements }) => {
          if (dirtyElements.has('root')) close()
        }),
        editor.registerRootListener((root) => {
          root?.addEventListener('keydown', close)
          // A click on other marked words opens their card.
          root?.addEventListener('pointerdown', close)
          return () => {
            root?.removeEventListener('keydown', close)
            root?.removeEventListener('pointerdown', close)
          }
        }),
      ),
    [editor],
  )
  useLayerDismissal({ isActive: true, onDismiss: onClose })
  return (
    <>
      {anchor}
      {render(
        <div
          lang={getLanguage()}
          // A press on a button would take the caret out of the prose.
          onMouseDown={(event) => event.preventDefault()}
          className="flex w-80 flex-col gap-1 rounded-(--radius-container) bg-(--color-background-popover) px-4 py-3 shadow-(--shadow-med)"
        >
          {children}
        </div>,
        {
          placement: 'below',
          alignment: 'start',
          // Part of the layer, so that the pointer can cross the gap.
          className: 'py-1.5',
          role: 'group',
          'aria-label': label,
          onMouseEnter: () => onHoverChange?.(true),
          onMouseLeave: () => onHoverChange?.(false),
        },
      )}
    </>
  )
}
