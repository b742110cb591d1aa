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
      const root = editor.getRootElement()
      let node = document.getSelection()?.anchorNode ?? null
      // A list counts as one.
      while (node && node.parentNode !== root) node = node.parentNode
      if (node instanceof Element) mark(node)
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
