import { $createParagraphNode, $createTextNode, $getRoot } from 'lexical'

/** Equal for equal texts; whoever wants to replace a text says with it which one was read. */
export function documentRevision(plainText: string): string {
  let one = 0xdeadbeef
  let other = 0x41c6ce57
  for (let at = 0; at < plainText.length; at++) {
    const unit = plainText.charCodeAt(at)
    one = Math.imul(one ^ unit, 2654435761)
    other = Math.imul(other ^ unit, 1597334677)
  }
  return `${plainText.length}:${(one >>> 0).toString(36)}${(other >>> 0).toString(36)}`
}

/** The paragraphs of a plain text; blank lines are none. */
const proseParagraphs = (text: string): string[] =>
  text.split(/\r\n|\r|\n/).filter((line) => line.trim() !== '')

/** Puts `text` in place of the whole chapter, unless someone has written there since it was read. */
export function $replaceWholeDocument({
  text,
  expectedRevision,
}: {
  text: string
  expectedRevision: string
}): 'replaced' | 'document_changed' {
  const root = $getRoot()
  if (documentRevision(root.getTextContent()) !== expectedRevision) return 'document_changed'
  const paragraphs = proseParagraphs(text).map((line) => $createParagraphNode().append($createTextNode(line)))
  root.clear()
  root.append(...(paragraphs.length > 0 ? paragraphs : [$createParagraphNode()]))
  root.selectEnd()
  return 'replaced'
}
