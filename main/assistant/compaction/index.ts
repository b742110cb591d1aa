// Sums up long conversations, so that they go on with any model.
export { compactHistory } from './compact.ts'
export { AUTO_COMPACT_THRESHOLD } from './limits.ts'
