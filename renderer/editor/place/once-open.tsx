import { useLexicalComposerContext } from '@lexical/react/LexicalComposerContext'
import { type ReactNode, useEffect, useState } from 'react'
import { scheduleIdle } from './schedule-idle.ts'

/** Draws its children once the chapter is open and the caret is in it: whoever wants to write waits for nothing else. */
export function OnceOpen({ children }: { children: ReactNode }) {
  const [editor] = useLexicalComposerContext()
  const [isOpen, setOpen] = useState(false)
  useEffect(() => {
    let stopWaiting: (() => void) | undefined
    const open = (isEditable: boolean) => {
      if (isEditable) stopWaiting ??= scheduleIdle(() => setOpen(true))
    }
    open(editor.isEditable())
    const stopListening = editor.registerEditableListener(open)
    return () => {
      stopListening()
      stopWaiting?.()
    }
  }, [editor])
  return isOpen ? children : null
}
