export { cutText } from './cut-text.ts'
export { localWordCount, qidianWordCount } from './word-count.ts'
