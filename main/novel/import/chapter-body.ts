import { paragraphOf } from '../../../shared/document/index.ts'
import { type FinishedBody, finishedBodyOf } from '../documents/body/states.ts'
import type { FoundChapter } from './volumes.ts'

/** A chapter that is ready to be written; without text it has no body. */
export interface ImportedChapter {
  title: string
  body?: FinishedBody
  /** The title of the volume that begins with it. */
  volume?: string
}

/** Makes the document of a chapter: its blocks, or a paragraph for each line. */
export function buildImportedChapter({ title, body, blocks, volume }: FoundChapter): ImportedChapter {
  const chapter = { title, ...(volume && { volume }) }
  if (body === '') return chapter
  const nodes = blocks
    ? blocks.map((block) =>
        block.type === 'heading'
          ? { ...paragraphOf(block.text), type: 'heading', tag: block.tag }
          : paragraphOf(block.text),
      )
    : body.split('\n').map(paragraphOf)
  return { ...chapter, body: finishedBodyOf(nodes) }
}
