import type { ToolScope } from '../../assistant/index.ts'
import { chapterStory, settlementDraft } from '../story/settlement/story-document.ts'
import type { DocumentFamily } from './family.ts'
import { formatResources } from './formats.ts'
import { chapterProse } from './kinds/chapters.ts'
import { novelOverview, writingRules } from './kinds/novel-texts.ts'
import { chapterOutlines, volumeOutlines } from './kinds/outline/outline-documents.ts'
import { pitchSections } from './kinds/pitch.ts'

/** Whatever joins here can be found, read and written by name, in this order. */
export const DOCUMENT_FAMILIES: DocumentFamily[] = [
  writingRules,
  novelOverview,
  chapterProse,
  chapterStory,
  settlementDraft,
  volumeOutlines,
  chapterOutlines,
  pitchSections,
]
DOCUMENT_FAMILIES.push(formatResources(DOCUMENT_FAMILIES))

export const familiesOf = ({ scopeType }: Pick<ToolScope, 'scopeType'>): DocumentFamily[] =>
  DOCUMENT_FAMILIES.filter(({ foundIn = ['project'] }) => foundIn.includes(scopeType))
