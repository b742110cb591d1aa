import { useLexicalComposerContext } from '@lexical/react/LexicalComposerContext'
import { CONNECTED_COMMAND } from '@lexical/yjs'
import { COMMAND_PRIORITY_EDITOR } from 'lexical'
import { useEffect, useRef } from 'react'

/** Lets the author write only while the chapter is connected, so that no key is ever lost. */
export function CollabConnectionPlugin({ disabled = false }: { disabled?: boolean }) {
  const [editor] = useLexicalComposerContext()
  const isConnected = useRef(false)
  useEffect(
    () =>
      editor.registerEditableListener((isEditable) => {
        // At once, and not with React's next drawing: the browser would set and paint the whole chapter twice.
        const root = editor.getRootElement()
        if (root) root.contentEditable = String(isEditable)
      }),
    [editor],
  )
  useEffect(() => {
    editor.setEditable(isConnected.current && !disabled)
    return editor.registerCommand(
      CONNECTED_COMMAND,
      (connected) => {
        isConnected.current = connected
        editor.setEditable(connected && !disabled)
        return false
      },
      COMMAND_PRIORITY_EDITOR,
    )
  }, [editor, disabled])
  return null
}
