import { useLexicalComposerContext } from '@lexical/react/LexicalComposerContext'
import { useEffect, useRef } from 'react'
import * as Y from 'yjs'
import { type ChapterProviderOptions, createIpcCollabProvider } from '../connection/provider.ts'
import { bindDocument } from './bind-document.ts'

export interface ChapterDocumentPluginProps extends ChapterProviderOptions {
  chapterId: string
}

/** Shows a chapter in its editor and saves what is written there. Another chapter needs another editor. */
export function ChapterDocumentPlugin({ chapterId, ...callbacks }: ChapterDocumentPluginProps) {
  const [editor] = useLexicalComposerContext()
  const latest = useRef(callbacks)
  useEffect(() => {
    latest.current = callbacks
  })
  useEffect(() => {
    const doc = new Y.Doc()
    const provider = createIpcCollabProvider(chapterId, doc, undefined, {
      onStatusChange: (...status) => latest.current.onStatusChange?.(...status),
      onPendingChange: (hasPending) => latest.current.onPendingChange?.(hasPending),
      onSaved: (journaledAt) => latest.current.onSaved?.(journaledAt),
      onConnectionChange: (isConnected) => latest.current.onConnectionChange?.(isConnected),
      onDeleted: () => latest.current.onDeleted?.(),
    })
    return bindDocument(editor, doc, provider)
  }, [editor, chapterId])
  return null
}
