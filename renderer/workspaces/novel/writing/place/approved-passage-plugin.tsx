import { useLexicalComposerContext } from '@lexical/react/LexicalComposerContext'
import { $getRoot } from 'lexical'
import { useEffect } from 'react'
import { locateMentionText } from '../../../../editor/index.ts'
import { onApproved } from '../../../../shell/index.ts'

/** Until what was approved is written. Later, it would only pull the author away from where they are by then. */
const WAIT_MS = 5000

/** After a yes to the assistant the changed passage comes into view: of several, the one that is written first. */
export function ApprovedPassagePlugin() {
  const [editor] = useLexicalComposerContext()
  useEffect(() => {
    let stop = () => {}
    const leave = onApproved((passages) => {
      stop()
      const unregister = editor.registerUpdateListener(({ editorState }) => {
        const text = editorState.read(() => $getRoot().getTextContent())
        const passage = passages.find((one) => text.includes(one))
        if (passage === undefined) return
        stop()
        locateMentionText(editor, passage)
      })
      const timer = setTimeout(() => stop(), WAIT_MS)
      stop = () => {
        unregister()
        clearTimeout(timer)
      }
    })
    return () => {
      leave()
      stop()
    }
  }, [editor])
  return null
}
