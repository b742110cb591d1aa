/*
 * Reads a short novel from a bundled Markdown text and stores it as a project that already has
 * revisions, a review finding and a place to go on writing. readSampleNovel takes the text of one
 * language apart, and createSampleNovel works on its result. The import has to come first there,
 * because the revisions, the finding and the open state all need the ids it returns.
 */
import type { ImportedNovel, ProjectLanguage } from '../../../shared/novel/index.ts'
import { type Connection, type Env, systemEnv } from '../../runtime/index.ts'
import { hashChapterContent } from '../chapters/index.ts'
import { updateProjectOpenState } from '../open-state/index.ts'
import { novelPorts } from '../ports.ts'
import { snapshotChapterRevision } from '../revisions/index.ts'
import { buildImportedChapter } from './chapter-body.ts'
import { importNovel } from './write-novel.ts'

/** A short novel to try the program with. Its second chapter opens with a slip that the review has found. */
interface SampleNovel {
  title: string
  description: string
  /** What is wrong with the first paragraph of the second chapter, and how to mend it. */
  reviewNote: string
  suggestion: string
  /** What its author would write next. */
  nextStep: string
  instructions: string
  chapters: { title: string; body: string }[]
}

/**
 * Functions rather than texts, so that a language is loaded only when it is asked for.
 */
const TEXTS: Record<ProjectLanguage, () => Promise<{ default: string }>> = {
  'zh-CN': () => import('./samples/zh-CN.md?raw'),
  'en-US': () => import('./samples/en-US.md?raw'),
  'ja-JP': () => import('./samples/ja-JP.md?raw'),
  'ko-KR': () => import('./samples/ko-KR.md?raw'),
  'vi-VN': () => import('./samples/vi-VN.md?raw'),
  'th-TH': () => import('./samples/th-TH.md?raw'),
}

export async function readSampleNovel(language: ProjectLanguage): Promise<SampleNovel> {
  const { default: text } = await TEXTS[language]()
  // Only a single # at the start of a line begins a chapter, so the ## of the instructions stays
  // in the head together with the fields.
  const [head = '', ...chapters] = text.split(/^# /m)
  const [fields = '', instructions = ''] = head.split(/^## instructions$/m)
  // A value has to stand on one line behind its name: the line "title: Rain" gives Rain. A missing
  // or empty one fails the whole sample.
  const field = (name: string) => {
    const value = new RegExp(`^${name}: (.+)$`, 'm').exec(fields)?.[1]
    if (!value) throw new Error(`The sample novel in ${language} lacks its ${name}.`)
    return value
  }
  return {
    title: field('title'),
    description: field('description'),
    reviewNote: field('reviewNote'),
    suggestion: field('suggestion'),
    nextStep: field('nextStep'),
    instructions: instructions.trim(),
    chapters: chapters.map((chapter) => {
      const titleEnd = chapter.indexOf('\n')
      // Blank lines part the paragraphs in the sample, but a body has one line for each: A, a
      // blank line and B become the two lines A and B.
      const paragraphs = chapter.slice(titleEnd).trim().split(/\n\n+/)
      return { title: chapter.slice(0, titleEnd).trim(), body: paragraphs.join('\n') }
    }),
  }
}

/** Puts the sample on the shelf, open at the chapter with the slip. */
export function createSampleNovel(
  connection: Connection,
  language: ProjectLanguage,
  sample: SampleNovel,
  env: Env = systemEnv,
): ImportedNovel {
  const { title, description, instructions } = sample
  const chapters = sample.chapters.map(buildImportedChapter)
  const { projectId, chapterIds } = importNovel(
    connection,
    { title, description, language, instructionsMarkdown: instructions, chapters },
    env,
  )
  for (const chapterId of chapterIds) snapshotChapterRevision(connection, chapterId, 'sample', env)

  const [firstId = null, chapterId = ''] = chapterIds
  // Taken from the built chapter and not from the sample, so that the quote, the hash and the text
  // of the finding agree with what was imported.
  const chapterText = chapters[1]?.body?.plainText ?? ''
  const chapterContentHash = hashChapterContent(chapterText)
  novelPorts.recordChapterFindings(connection, {
    projectId,
    chapterId,
    chapterText,
    chapterContentHash,
    reviewedChapterOrder: 2,
    reviewInputHash: `authored-sample:v1:${chapterContentHash}`,
    findings: [
      {
        type: 'state_conflict',
        severity: 2,
        quote: chapterText.split('\n', 1)[0] ?? '',
        evidence: { chapterId: firstId, note: sample.reviewNote },
        suggestion: sample.suggestion,
      },
    ],
  })
  updateProjectOpenState(
    connection,
    {
      projectId,
      lastDestination: 'writing',
      lastOpenChapterId: chapterId,
      writingResumeNote: sample.nextStep,
    },
    env,
  )
  return { projectId, chapterCount: chapters.length }
}
