export { cutText } from './cut-text.ts'
export { decodeAnyText } from './decode-text.ts'
export { isLanguage, type Language, LANGUAGES, nearestLanguage } from './language.ts'
export { localWordCount, qidianWordCount } from './word-count.ts'
