import type { ExportOptions } from '../../../../shared/novel/index.ts'
import { fillCopy, TEXTS } from '../../../texts/index.ts'
import type { NovelDocument } from '../novel-document.ts'

export function* markdownParts(document: NovelDocument, options: ExportOptions = {}): Generator<string> {
  let isFirst = true
  for (const paragraph of paragraphsOf(document, options)) {
    yield isFirst ? paragraph : `\n\n${paragraph}`
    isFirst = false
  }
  yield '\n'
}

function* paragraphsOf(document: NovelDocument, options: ExportOptions): Generator<string> {
  const { includeTitlePage = true, includeChapterTitles = true } = options
  const { title, author, language, chapters } = document
  if (includeTitlePage) {
    yield `# ${escapeText(title)}`
    if (author) yield `*${escapeText(fillCopy(TEXTS[language].novel.byline, { author }))}*`
  }
  for (const chapter of chapters) {
    if (includeChapterTitles) yield `## ${escapeText(chapter.title)}`
    for (const block of chapter.blocks) {
      const mark = block.type === 'heading' ? `${'#'.repeat(Math.min(block.level + 2, 6))} ` : ''
      yield mark + (escapeText(block.text) || NO_BREAK_SPACE)
    }
  }
}

/** Markdown knows no empty paragraph, and the end of a scene would be lost. */
const NO_BREAK_SPACE = '\u00a0'

/**
 * A paragraph that begins like a heading or a list would become one; after one that begins like code or markup, the rest of
 * the book would. Inside, "f**k" would turn bold, "&copy;" into another sign, and <Fireball> into a tag, which nobody sees.
 */
const escapeText = (text: string): string =>
  text
    .replace(/[\\`*_~^[]|<(?=[a-z/!?])|&(?=#?\w+;)|#(?=#*$)/gi, '\\$&')
    .replace(/^(\s*)(?=[#>+-])|^(\s*\d+)(?=[.)])/, '$&\\')
