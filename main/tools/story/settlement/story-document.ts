/*
 * Makes two things readable as documents: what the ledger has of a chapter, and the drafts of
 * settlements that a conversation has open. Both families find their chapters with the same kind
 * of finder and serialize to YAML with a revision over the result. The ledger view is computed
 * anew at each reading, while a draft is read from its stored content. Neither is changed through
 * its document; each names the tool that does it.
 */
import { nearestLanguage } from '../../../../shared/text/index.ts'
import {
  digestOf,
  DocumentError,
  enqueueToolObservation,
  resolveAgentProjectId,
} from '../../../assistant/calls/index.ts'
import { prepareChapterStorySync, readChapterStory, readPlotlinePromise } from '../../../story/index.ts'
import type { DocumentFamily } from '../../documents/family.ts'
import { findByChapter } from '../../documents/kinds/chapters.ts'
import { parseDocumentPath } from '../../documents/paths.ts'
import { serializeDocumentYaml } from '../../yaml/parse.ts'
import { storyContextHandles } from '../references.ts'
import { changesetFormat } from './changeset-format.ts'
import { readStaged } from './changeset-text.ts'
import { draftPath, listOpenDrafts, storyPath } from './drafts.ts'
import { describePreparation } from './preparation-view.ts'
import { storyLines } from './settlement-lines.ts'

const STORY = 'chapter-story'
const DRAFT = 'chapter-sync'

/**
 * Both finders are built on storyPath, which lets the draft family match its drafts to found
 * chapters by comparing paths.
 */
const findStories = findByChapter(STORY, storyPath)
const findChaptersOfDrafts = findByChapter(DRAFT, storyPath)

/** What the ledger has of a chapter. Nobody looks for it among the author's texts, so it must be asked for by its kind. */
export const chapterStory: DocumentFamily = {
  kind: STORY,
  changedWith: 'prepare_chapter_sync',
  format: {
    ...changesetFormat,
    texts: {
      'zh-CN': {
        ...changesetFormat.texts['zh-CN'],
        hint: '只读的本章 Story Ledger 投影。修改请先 prepare_chapter_sync 获取绑定实时正文的 changeset 草稿，再 sync_chapter_story 整章提交。',
      },
      'en-US': {
        ...changesetFormat.texts['en-US'],
        hint: 'What the story record has of this chapter, read only. To change it, take a draft from prepare_chapter_sync and submit it with sync_chapter_story.',
      },
    },
  },
  // A search that doesn't ask for this very kind gets an empty list, and no lookup is made.
  find: (connection, scope, wanted) => (wanted.kind === STORY ? findStories(connection, scope, wanted) : []),
  read: (scope, path) =>
    enqueueToolObservation(scope, (connection) => {
      const projectId = resolveAgentProjectId(connection, scope)
      // The fourth segment of a story path is taken as the chapter's id, so the layout that
      // storyPath produces and this index have to change together.
      const chapter = prepareChapterStorySync(connection, projectId, parseDocumentPath(path).segments[3]!)
      return documentOf(path, describePreparation(connection, scope, projectId, chapter))
    }),
  // Unlike read, which gives the model's view with handles, this gives plain lines in the language
  // of the interface. A promise that can't be found is worded as an empty text.
  shown: ({ database, ...scope }, path) =>
    database.read((connection) => {
      const projectId = resolveAgentProjectId(connection, scope)
      const chapter = readChapterStory(connection, projectId, parseDocumentPath(path).segments[3]!)
      const promiseText = (id: string) => readPlotlinePromise(connection, projectId, id)?.description ?? ''
      const after = storyLines(chapter, promiseText, nearestLanguage(scope.interfaceLanguage))
      return [{ field: 'story', after }]
    }),
}

/** The settlements that a conversation has begun. */
export const settlementDraft: DocumentFamily = {
  kind: DRAFT,
  changedWith: 'stage_chapter_story_change',
  format: changesetFormat,
  find(connection, scope, wanted) {
    if (wanted.kind !== DRAFT) return []
    const chapters = findChaptersOfDrafts(connection, scope, wanted)
    // Starts from the open drafts of the session and keeps those whose chapter was found. The path
    // answered is that of the draft, while the locator is the chapter's.
    return listOpenDrafts(connection, scope.sessionId).flatMap(({ id, projectId, chapterId }) => {
      const chapter = chapters.find(({ path }) => path === storyPath(projectId, chapterId))
      return chapter ? { path: draftPath(id), locator: chapter.locator } : []
    })
  },
  read: (scope, path) =>
    enqueueToolObservation(scope, (connection) => {
      const id = parseDocumentPath(path).segments[0]
      // The id is looked up only among the open drafts of this session, so an id from another
      // conversation ends in the same refusal as an unknown one.
      const draft = listOpenDrafts(connection, scope.sessionId).find((open) => open.id === id)
      if (!draft) throw new DocumentError('DOCUMENT_NOT_FOUND', 'Draft is unavailable in this session.')
      return documentOf(path, storyContextHandles(connection, scope, readStaged(draft.content)))
    }),
  // What it comes to is read on the card that submits it.
  shown: () => [],
}

/**
 * The path is part of the digest: equal text under two paths has two revisions, and reading
 * unchanged content again gives the same one.
 */
function documentOf(path: string, value: unknown) {
  const text = serializeDocumentYaml(value)
  return { text, revision: digestOf([path, text]) }
}
