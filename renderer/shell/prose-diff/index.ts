// Two texts laid over each other: what was struck out, and what was written since.
export { excerptOf } from './compute-prose-diff.ts'
export { pairParagraphs } from './pair-paragraphs.ts'
export { ProseDiff, type ProseDiffPlace } from './prose-diff.tsx'
export { PROSE_PARAGRAPH, ProseParagraph } from './prose-paragraph.tsx'
export { useProseRows } from './use-prose-rows.ts'
