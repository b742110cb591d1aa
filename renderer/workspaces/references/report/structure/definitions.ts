const FOOTNOTE = /^ {0,3}\[\^[^\]\s]+\]:/
/** An address and perhaps a title, and nothing else: "[Chapter 3]: the letter arrives" is a sentence. */
const LINK = /^ {0,3}\[[^\]\n]+\]:\s*(?:<[^>]*>|\S+)(?:\s+(?:"[^"]*"|'[^']*'|\([^)]*\)))?\s*$/
const FENCE = /^ {0,3}(`{3,}|~{3,})/
/** What no paragraph goes on with. */
const OTHER_BLOCK = /^ {0,3}(?:#{1,6}\s|>|[-*+]\s|\d+[.)]\s|`{3}|~{3})/
const INDENTED = /^(?: {4}|\t)/

interface SeparatedText {
  text: string
  /** Footnotes and the addresses of links, as Markdown. */
  definitions: string
}

/**
 * Takes out of a text what other places of it refer to. Writers put it at the end, and whoever shows a part of the text
 * needs it there as well.
 */
export function setDefinitionsAside(markdown: string): SeparatedText {
  const text: string[] = []
  const definitions: string[] = []
  let fence = ''
  let isInFootnote = false
  let isAfterBlank = true
  for (const line of markdown.replaceAll('\r\n', '\n').split('\n')) {
    const isBlank = line.trim() === ''
    if (fence) {
      if (line.trimStart().startsWith(fence) && line.trim() === fence[0]!.repeat(line.trim().length))
        fence = ''
      text.push(line)
    } else if (FOOTNOTE.test(line) || (isAfterBlank && LINK.test(line))) {
      isInFootnote = FOOTNOTE.test(line)
      isAfterBlank = !isInFootnote
      definitions.push(line)
      continue
    } else if (
      isInFootnote &&
      (isBlank || INDENTED.test(line) || (!isAfterBlank && !OTHER_BLOCK.test(line)))
    ) {
      definitions.push(line)
    } else {
      isInFootnote = false
      fence = FENCE.exec(line)?.[1] ?? ''
      text.push(line)
    }
    isAfterBlank = isBlank
  }
  return { text: text.join('\n'), definitions: definitions.join('\n').trim() }
}

/** A part of a text with all that it may refer to. */
export const withDefinitions = (part: string, definitions: string): string =>
  definitions && part.includes('[') ? `${part}\n\n${definitions}` : part
