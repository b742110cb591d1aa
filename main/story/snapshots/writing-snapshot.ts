/*
 * Collects what the writing page needs by choosing one chapter and deriving its progress and
 * related assets from that same record. When no chapter can be shown, the progress is null and the
 * asset lists are empty, while the project, outline and memories are still returned. The asset
 * lookup is also exported on its own, for the request that asks about a single chapter.
 */
import {
  type ChapterDetail,
  type ChapterProgress,
  USUAL_CHAPTER_WORD_COUNT,
  type WritingWorkspaceSnapshot,
} from '../../../shared/novel/index.ts'
import {
  getProject,
  getProjectOpenState,
  listChapters,
  listOutlineNodes,
  presentChapterId,
  readChapter,
  requireText,
} from '../../novel/index.ts'
import type { Connection } from '../../runtime/index.ts'
import { listAgentMemories } from '../memories/index.ts'
import { listMentionedAssetsForChapter, matchAssetsForText } from '../mentions/index.ts'

const TEXT_MATCHES = 30
/**
 * Smaller than the number of matches, because confirmed assets are taken out first: of 30 matches
 * with 5 confirmed, 25 remain and 12 are kept.
 */
const CANDIDATES = 12

/** All that stands around the chapter editor. Words are counted as of the chapter's last checkpoint. */
export function getWritingWorkspaceSnapshot(
  connection: Connection,
  input: { projectId: string; chapterId?: string },
): WritingWorkspaceSnapshot {
  const projectId = requireText(input.projectId, 'Project ID is required for writing workspace snapshot.')
  const project = getProject(connection, projectId)
  if (!project) throw new Error(`Project with ID ${projectId} not found.`)
  const chapters = listChapters(connection, projectId)
  // The choice looks at ids alone, and `??` passes over nothing but null and undefined. A given id
  // that leads to no chapter therefore ends in null and not in the first chapter.
  const shownId =
    input.chapterId ?? getProjectOpenState(connection, projectId)?.lastOpenChapterId ?? chapters[0]?.id
  const shown = shownId === undefined ? null : readChapter(connection, presentChapterId(connection, shownId))
  // A page may still name a chapter of the novel that it showed before.
  const currentChapter = shown?.projectId === projectId ? shown : null
  return {
    project,
    chapters,
    currentChapter,
    outlineNodes: listOutlineNodes(connection, projectId),
    chapterInfo: currentChapter && progressOf(currentChapter),
    ...findRelatedAssets(connection, currentChapter),
    memoryHints: listAgentMemories(connection, projectId),
  }
}

function progressOf(chapter: ChapterDetail): ChapterProgress {
  // With `||` a plan of 0 words also takes the usual target, which keeps zero out of the division
  // below. The percentage has no upper bound: 1500 words against a plan of 1000 give 150.
  const targetWordCount = chapter.estimatedWordCount || USUAL_CHAPTER_WORD_COUNT
  return {
    chapterId: chapter.id,
    lastEditedAt: chapter.updatedAt,
    targetWordCount,
    currentWordCount: chapter.wordCount,
    progressPercent: Math.round((chapter.wordCount / targetWordCount) * 100),
  }
}

type RelatedAssets = Pick<
  WritingWorkspaceSnapshot,
  'confirmedRelatedAssets' | 'relatedAssets' | 'assetTextMatches' | 'candidateRelatedAssets'
>

export function findRelatedAssets(connection: Connection, chapter: ChapterDetail | null): RelatedAssets {
  if (!chapter) {
    return {
      confirmedRelatedAssets: [],
      relatedAssets: [],
      assetTextMatches: [],
      candidateRelatedAssets: [],
    }
  }
  const { id: chapterId, projectId, plainText: text } = chapter
  const confirmed = listMentionedAssetsForChapter(connection, projectId, chapterId)
  const matches = matchAssetsForText(connection, {
    projectId,
    chapterId,
    text,
    limit: TEXT_MATCHES,
  })
  const confirmedIds = new Set(confirmed.map(({ id }) => id))
  // The first two fields hold the same array, so changing one in place would change the other. The
  // text matches keep confirmed assets; the candidates drop them before the cut, so that they take
  // up none of the places.
  return {
    confirmedRelatedAssets: confirmed,
    relatedAssets: confirmed,
    assetTextMatches: matches,
    candidateRelatedAssets: matches.filter(({ asset }) => !confirmedIds.has(asset.id)).slice(0, CANDIDATES),
  }
}
