import { comparableText } from '../text/index.ts'

const BETWEEN_LETTERS = /[^\p{L}\p{M}\p{N}]+/gu

/** The same for two records of one book, wherever they come from: capitals, blanks and punctuation aside. */
export const researchBookIdentity = (title: string, author: string): string =>
  [title, author]
    .map((text) => comparableText(text.normalize('NFKC')).replace(BETWEEN_LETTERS, '') || text.trim())
    .join('\n')
