import { useLexicalComposerContext } from '@lexical/react/LexicalComposerContext'
import { useEffect } from 'react'

/** Marks the paragraph that holds the caret, on the page alone: the document knows nothing of it. */
export function FocusParagraphPlugin() {
  const [editor] = useLexicalComposerContext()
  useEffect(() => {
    let marked: Element | undefined
    const mark = (block: Element | undefined) => {
      if (block === marked) return
      marked?.removeAttribute('data-is-written')
      block?.setAttribute('data-is-written', '')
      marked = block
    }
    const follow = () => {
      const { anchorNode } = document.getSelection() ?? {}
      const element = anchorNode instanceof Element ? anchorNode : anchorNode?.parentElement
      const block = element?.closest('p, li, h1, h2, h3')
      if (block && editor.getRootElement()?.contains(block)) mark(block)
    }
    follow()
    document.addEventListener('selectionchange', follow)
    return () => {
      document.removeEventListener('selectionchange', follow)
      mark(undefined)
    }
  }, [editor])
  return null
}
