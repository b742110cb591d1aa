import { unifySpelling } from '../text/index.ts'
import { lettersOf } from './quotations.ts'

/** The same for two records of one book, wherever they come from: capitals, blanks and punctuation aside. */
export const researchBookIdentity = (title: string, author: string): string =>
  [title, author].map((text) => lettersOf(unifySpelling(text)) || text.trim()).join('\n')
