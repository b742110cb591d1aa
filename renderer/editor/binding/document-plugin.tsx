/*
 * Ties a chapter's document to the surrounding Lexical editor while the component is mounted. One
 * effect takes the document, gives it a provider and binds both to the editor; its cleanup unbinds
 * them and offers the document for keeping, with its undo history.
 */
import { useLexicalComposerContext } from '@lexical/react/LexicalComposerContext'
import { useEffect, useRef } from 'react'
import { type ChapterProviderOptions, createIpcCollabProvider } from '../connection/provider.ts'
import { bindDocument } from './bind-document.ts'
import { keepDocument, takeDocument } from './chapter-history.ts'

interface ChapterDocumentPluginProps extends ChapterProviderOptions {
  chapterId: string
}

/** Shows a chapter in its editor and saves what is written there. Another chapter needs another editor. */
export function ChapterDocumentPlugin({ chapterId, ...callbacks }: ChapterDocumentPluginProps) {
  const [editor] = useLexicalComposerContext()
  // Read at call time, so that new callbacks from a later render take effect without binding the
  // document again.
  const latest = useRef(callbacks)
  useEffect(() => {
    latest.current = callbacks
  })
  useEffect(() => {
    const doc = takeDocument(chapterId)
    const provider = createIpcCollabProvider(chapterId, doc, undefined, {
      onStatusChange: (...status) => latest.current.onStatusChange?.(...status),
      onPendingChange: (hasPending) => latest.current.onPendingChange?.(hasPending),
      onSaved: (journaledAt) => latest.current.onSaved?.(journaledAt),
      onConnectionChange: (...change) => latest.current.onConnectionChange?.(...change),
      onDeleted: () => latest.current.onDeleted?.(),
    })
    const release = bindDocument(editor, doc, provider)
    return () => {
      // Has to come first: keepDocument may destroy this very document when it exceeds the room,
      // and the editor must be unbound by then.
      release()
      keepDocument(chapterId, doc)
    }
  }, [editor, chapterId])
  return null
}
