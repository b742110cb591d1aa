import { paragraphOf } from '../../../shared/document/index.ts'
import { type FinishedBody, finishedBodyOf } from '../documents/body/states.ts'
import type { ParsedChapter } from '../manuscripts/index.ts'

/** A chapter that is ready to be written; without text it has no body. */
export interface ImportedChapter {
  title: string
  body?: FinishedBody
}

/** Makes the document of a chapter: its blocks, or a paragraph for each line. */
export function buildImportedChapter({ title, body, blocks }: ParsedChapter): ImportedChapter {
  if (body === '') return { title }
  const nodes = blocks
    ? blocks.map((block) =>
        block.type === 'heading'
          ? { ...paragraphOf(block.text), type: 'heading', tag: block.tag }
          : paragraphOf(block.text),
      )
    : body.split('\n').map(paragraphOf)
  return { title, body: finishedBodyOf(nodes) }
}
