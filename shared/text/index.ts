export { localWordCount, qidianWordCount } from './word-count.ts'
