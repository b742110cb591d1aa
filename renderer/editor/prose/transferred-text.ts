import type { LexicalEditor } from 'lexical'
import { BODY_BINDING } from '../../../shared/document/index.ts'
import { hasSceneBreaks } from '../../../shared/text/index.ts'

const BLOCKS =
  'address, article, blockquote, dd, div, dl, dt, figure, footer, h1, h2, h3, h4, h5, h6, header, hr, li, main, ol, p, pre, section, table, tr, ul'

/** The text that a clipboard or a drag brings. Some programs hand over nothing but a page with the text in it. */
export function readTransferredText(transfer: DataTransfer): string {
  return transfer.getData('text/plain') || textOfPage(transfer.getData('text/html'))
}

/**
 * Blank lines end scenes in what comes from a chapter, by way of a message field, too; elsewhere they part paragraphs. The
 * editor adds what it copies or drags in its own form, and the name under which it was made.
 */
export function hasScenes(transfer: DataTransfer): boolean {
  const nodes = transfer.getData('application/x-lexical-editor')
  if (nodes === '') return false
  const { namespace } = JSON.parse(nodes) as { namespace?: string }
  return namespace === BODY_BINDING || hasSceneBreaks(readTransferredText(transfer))
}

/** Whether a drag began in another editor of this page. Each notes its own name in what it hands over. */
export function isFromOtherEditor(editor: LexicalEditor, transfer: DataTransfer): boolean {
  const source = transfer.getData('application/x-lexical-drag')
  return source !== '' && (JSON.parse(source) as { editorKey?: string }).editorKey !== editor.getKey()
}

/** A line for every block of the page. */
function textOfPage(html: string): string {
  const { body } = new DOMParser().parseFromString(html, 'text/html')
  for (const element of body.querySelectorAll('script, style, template')) element.remove()
  const texts = document.createTreeWalker(body, NodeFilter.SHOW_TEXT)
  while (texts.nextNode()) {
    const text = texts.currentNode
    // How the source of the page is laid out means nothing.
    if (!text.parentElement?.closest('pre')) text.nodeValue = text.nodeValue!.replaceAll(/[ \t\r\n]+/g, ' ')
  }
  for (const lineBreak of body.querySelectorAll('br')) lineBreak.replaceWith('\n')
  for (const cell of body.querySelectorAll('td, th')) cell.append(' ')
  for (const block of body.querySelectorAll(BLOCKS)) {
    block.before('\n')
    block.after('\n')
  }
  return (body.textContent ?? '')
    .split('\n')
    .map((line) => line.replaceAll(/ {2,}/g, ' ').replaceAll(/^ | $/g, ''))
    .filter((line) => line !== '')
    .join('\n')
}
