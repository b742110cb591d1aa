import type { ToolScope } from '../../assistant/index.ts'
import { chapterProse } from './chapters.ts'
import type { DocumentFamily } from './family.ts'
import { formatResources } from './formats.ts'
import { novelOverview, writingRules } from './novel-texts.ts'
import { chapterStory, settlementDraft } from '../story/story-document.ts'

/** Whatever joins here can be found, read and written by name, in this order. */
export const DOCUMENT_FAMILIES: DocumentFamily[] = [
  writingRules,
  novelOverview,
  chapterProse,
  chapterStory,
  settlementDraft,
]
DOCUMENT_FAMILIES.push(formatResources(DOCUMENT_FAMILIES))

/** The assistant of a novel writes in it; the writers that it sends out with a plan have tools of their own for that. */
export const canWriteDocument = ({ agent, scopeType }: ToolScope): boolean =>
  agent === 'writing' && scopeType === 'project'
