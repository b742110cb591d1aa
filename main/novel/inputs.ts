/*
 * Builds zod schemas for requests about projects, chapters, outline nodes, goals and statistics
 * out of a few shared limits, so a change to one of these limits reaches the schemas that use it.
 * Objects drop keys they don't list instead of refusing them, so a new field gets through parsing
 * only once it is added here. The schemas also keep a missing value apart from null: `optional`
 * refuses null, `nullish` takes both, and `nullable` demands that the key is there.
 */
import { z } from 'zod'
import {
  POV_TYPES,
  PROJECT_STATUSES,
  SUBMISSION_PLATFORMS,
  WORKSPACE_DESTINATIONS,
} from '../../shared/novel/index.ts'

// What a page may send with each request about novels.

const id = z.string().max(200)
/**
 * The trim comes before the minimum, so "   " shrinks to nothing and is refused, while " a "
 * arrives as "a". A plain `id` lets an empty string through.
 */
const requiredId = id.trim().min(1)
const name = z.string().max(500)
/** A synced row may not pass 1 MiB, and a character can take three bytes. */
const longText = z.string().max(200_000)
/**
 * Fractions and negative numbers pass.
 */
const count = z.number().finite()
/**
 * Whole numbers within the safe integer range, negative ones included.
 */
const version = z.int()

/**
 * Spread into the schemas for creating and updating. The title stays out because creating demands
 * it and updating does not.
 */
const project = {
  description: longText.optional(),
  genre: name.optional(),
  language: name.optional(),
  estimatedWordCount: count.optional(),
  instructionsMarkdown: longText.optional(),
}

export const idInput = z.object({ id })
export const projectIdInput = z.object({ projectId: id })
export const requiredProjectIdInput = z.object({ projectId: requiredId })

export const createProjectInput = z.object({
  ...project,
  title: name,
})

export const updateProjectInput = z.object({
  ...project,
  id,
  title: name.optional(),
  submissionPlatform: z.enum(SUBMISSION_PLATFORMS).nullish(),
  bannedLexiconConfig: z
    .object({ mode: z.enum(['platform_default', 'custom']), overrides: z.record(z.string(), z.boolean()) })
    .nullish(),
  before: z.object({ description: longText.optional() }).optional(),
})

export const projectStatusInput = z.object({
  id,
  status: z.enum(PROJECT_STATUSES),
})

export const deleteProjectInput = z.object({
  id,
  deleteAssociatedAssets: z.boolean().optional(),
})

export const projectInstructionsInput = z.object({
  projectId: id,
  content: longText,
  before: z.object({ content: longText.optional() }).optional(),
})

/**
 * The resume note itself may be null, but the one inside `before` may only be a string or missing.
 * The cursor's paragraph index starts at 0, so -1 is refused. `aiAssistantWorkspace` takes any
 * value, so nothing about its shape may be assumed after parsing.
 */
export const openStateInput = z.object({
  projectId: id,
  writingResumeNote: longText.nullish(),
  before: z.object({ writingResumeNote: longText.optional() }).optional(),
  lastDestination: z.enum(WORKSPACE_DESTINATIONS).nullish(),
  writingAssistantPreferences: z
    .object({ isCollapsed: z.boolean(), expandedPanels: z.array(z.string()).max(50) })
    .nullish(),
  lastOpenChapterId: id.nullish(),
  lastCursorPosition: z
    .object({ chapterId: id, paragraphIndex: z.int().min(0), updatedAt: z.number() })
    .nullish(),
  aiAssistantWorkspace: z.unknown().optional(),
})

export const createChapterInput = z.object({
  projectId: id,
  title: name.optional(),
  volumeId: id.nullish(),
  outlineSummary: longText.nullish(),
  estimatedWordCount: count.optional(),
})

export const updateChapterInput = z.object({
  id,
  expectedVersion: version.optional(),
  title: name.optional(),
  volumeId: id.nullish(),
  outlineSummary: longText.nullish(),
  estimatedWordCount: count.optional(),
  authorNote: longText.nullish(),
  before: z
    .object({
      title: name.optional(),
      outlineSummary: longText.optional(),
      authorNote: longText.optional(),
    })
    .optional(),
})

/**
 * Both texts have to be there, unlike in the general chapter update; an empty string counts as
 * there.
 */
export const chapterNoteInput = z.object({ id, note: longText, before: longText })

/**
 * `povAssetId` may be null but not left out, so a request has to say outright that there is none.
 */
export const chapterPovInput = z.object({
  chapterId: id,
  povType: z.enum(POV_TYPES),
  povAssetId: id.nullable(),
  expectedVersion: version.optional(),
})

export const chapterIdInput = z.object({ chapterId: id })
export const restoreRevisionInput = z.object({
  revisionId: requiredId,
  contentHash: name.optional(),
  bodyRevision: z.int().min(0).optional(),
})
export const recoveryPageInput = z.object({
  offset: z.int().optional(),
  limit: z.int().optional(),
})
export const restoreChapterInput = z.object({
  id,
  targetProjectId: id.optional(),
  bodyOnly: z.boolean().optional(),
})
/**
 * A volume's id is enough alone, but null names no project, so the second form asks for one: `{
 * volumeId: null }` is refused. When both are given as strings the first form matches and
 * `projectId` is dropped.
 */
export const volumeChaptersInput = z.union([
  z.object({ volumeId: id }),
  z.object({ projectId: requiredId, volumeId: z.null() }),
])

const outlineNode = {
  summary: longText.nullish(),
  chapterId: id.nullish(),
  parentId: id.nullish(),
  orderIndex: z.int().optional(),
  estimatedWordCount: count.optional(),
}

export const createOutlineNodeInput = z.object({
  ...outlineNode,
  projectId: id,
  title: name,
  nodeType: z.enum(['volume', 'chapter_node']),
})

export const updateOutlineNodeInput = z.object({
  ...outlineNode,
  id,
  title: name.optional(),
  status: name.optional(),
  before: z.object({ summary: longText.optional() }).optional(),
})

export const latestChaptersInput = z.object({ projectId: requiredId, limit: z.int().positive().max(50) })

export const novelContentsInput = z.object({ projectId: id, limit: z.int().positive().optional() })

export const taskCompletedInput = z.object({
  projectId: id,
  id,
  completed: z.boolean(),
})

export const goalTargetInput = z.object({
  projectId: id,
  target: z.int(),
})

/**
 * A request without any argument is parsed as `{}`, so it passes with both fields missing. Null is
 * still refused.
 */
export const activityListInput = z
  .object({
    projectId: id.optional(),
    limit: z.int().optional(),
  })
  .prefault({})

export const statsOverviewInput = z.object({ projectId: id.optional() }).prefault({})

export const monthInput = z.object({ month: z.string().max(10) })
