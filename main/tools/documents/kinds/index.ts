import { chapterStory, settlementDraft } from '../../story/settlement/story-document.ts'
import type { DocumentFamily } from '../family.ts'
import { formatResources } from '../formats.ts'
import { chapterProse } from './chapters.ts'
import { novelOverview, writingRules } from './novel-texts.ts'
import { chapterOutlines, volumeOutlines } from './outline/outline-documents.ts'
import { pitchSections } from './pitch.ts'

/** The documents of a novel, and of the idea for one. */
export const novelDocuments: DocumentFamily[] = [
  writingRules,
  novelOverview,
  chapterProse,
  chapterStory,
  settlementDraft,
  volumeOutlines,
  chapterOutlines,
  pitchSections,
  formatResources,
]
