// The author's texts, as the assistant finds, reads and changes them.
export { documentKindKey, documentNameOf, documentOf } from './called-document.ts'
export { DocumentSearchRenderer } from './find-tool.tsx'
export { DocumentReadRenderer } from './read-tool.tsx'
export { Titled } from './titled.tsx'
export { writeTextsOf } from './write-texts.ts'
export { DocumentWriteRenderer } from './write-tool.tsx'
