export { cutText } from './cut-text.ts'
export { isLanguage, type Language, LANGUAGES, nearestLanguage } from './language.ts'
export { localWordCount, qidianWordCount } from './word-count.ts'
