import {
  digestOf,
  DocumentError,
  enqueueToolObservation,
  resolveAgentProjectId,
} from '../../../assistant/calls/index.ts'
import type { ToolScope } from '../../../assistant/index.ts'
import { placeOf } from '../../../novel/index.ts'
import type { Connection } from '../../../runtime/index.ts'
import { prepareChapterStorySync } from '../../../story/index.ts'
import type { DocumentFamily } from '../../documents/family.ts'
import { type DocumentLocator, type DocumentQuery, matchesLocator } from '../../documents/locators.ts'
import { parseDocumentPath } from '../../documents/paths.ts'
import { serializeDocumentYaml } from '../../yaml/parse.ts'
import { storyContextHandles } from '../references.ts'
import { changesetFormat } from './changeset-format.ts'
import { readStaged } from './changeset-text.ts'
import { draftPath, listOpenDrafts, storyPath } from './drafts.ts'
import { describePreparation } from './preparation-view.ts'

const STORY = 'chapter-story'
const DRAFT = 'chapter-sync'

interface NamedChapter {
  id: string
  title: string
  number: number
}

const locatorOf = (kind: string, { title, number }: Omit<NamedChapter, 'id'>): DocumentLocator => ({
  kind,
  name: title,
  filter: { number },
})

export const storyLocator = (chapter: Omit<NamedChapter, 'id'>): DocumentLocator => locatorOf(STORY, chapter)

const chaptersNamed = (connection: Connection, scope: ToolScope, { name }: DocumentQuery): NamedChapter[] =>
  connection
    .prepare(
      `SELECT id, title, order_index AS number FROM chapters
       WHERE project_id = @projectId AND deleted_at IS NULL AND (@name IS NULL OR title = @name)
       ORDER BY ${placeOf('chapters')}`,
    )
    .all({ projectId: resolveAgentProjectId(connection, scope), name: name ?? null }) as NamedChapter[]

/** What the ledger has of a chapter. Nobody looks for it among the author's texts, so it must be asked for by its kind. */
export const chapterStory: DocumentFamily = {
  kind: STORY,
  format: {
    ...changesetFormat,
    hint: '只读的本章 Story Ledger 投影。修改请先 prepare_chapter_sync 获取绑定实时正文的 changeset 草稿，再 sync_chapter_story 整章提交。',
  },
  find(connection, scope, wanted) {
    if (wanted.kind !== STORY) return []
    const projectId = resolveAgentProjectId(connection, scope)
    return chaptersNamed(connection, scope, wanted)
      .map((chapter) => ({ path: storyPath(projectId, chapter.id), locator: storyLocator(chapter) }))
      .filter(({ locator }) => matchesLocator(locator, wanted))
  },
  read: (scope, path) =>
    enqueueToolObservation(scope, (connection) => {
      const projectId = resolveAgentProjectId(connection, scope)
      const chapter = prepareChapterStorySync(connection, projectId, parseDocumentPath(path).segments[3]!)
      return documentOf(path, describePreparation(connection, scope, projectId, chapter))
    }),
}

/** The settlements that a conversation has begun. */
export const settlementDraft: DocumentFamily = {
  kind: DRAFT,
  format: changesetFormat,
  find(connection, scope, wanted) {
    if (wanted.kind !== DRAFT) return []
    return listOpenDrafts(connection, scope.sessionId)
      .map(({ id, title, number }) => ({ path: draftPath(id), locator: locatorOf(DRAFT, { title, number }) }))
      .filter(({ locator }) => matchesLocator(locator, wanted))
  },
  read: (scope, path) =>
    enqueueToolObservation(scope, (connection) => {
      const id = parseDocumentPath(path).segments[0]
      const draft = listOpenDrafts(connection, scope.sessionId).find((open) => open.id === id)
      if (!draft) throw new DocumentError('DOCUMENT_NOT_FOUND', 'Draft is unavailable in this session.')
      return documentOf(path, storyContextHandles(connection, scope, readStaged(draft.content)))
    }),
}

function documentOf(path: string, value: unknown) {
  const text = serializeDocumentYaml(value)
  return { text, revision: digestOf([path, text]) }
}
