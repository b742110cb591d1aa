/*
 * Serves the texts that a novel has once each, its rules and its overview, as two document
 * families from one factory. A path is checked against the novel of the conversation, then the
 * stored text is read, its line ends are evened out, and a digest of path and text becomes the
 * revision. A write runs inside the caller's `commit`: it reads, applies the change, stores and
 * reads again. A tool that stores the overview by another way can note it as shown, with the same
 * path and digest that a later read gives.
 */
import {
  digestOf,
  DocumentError,
  noteShownText,
  resolveAgentProjectId,
} from '../../../assistant/calls/index.ts'
import type { ToolScope } from '../../../assistant/index.ts'
import type { ToolInstance } from '../../../assistant/record/index.ts'
import {
  getProject,
  getProjectInstructions,
  updateProjectMetadata,
  upsertProjectInstructions,
} from '../../../novel/index.ts'
import type { Connection } from '../../../runtime/index.ts'
import type { DocumentFamily, DocumentText } from '../family.ts'
import { WRITING_GUIDE } from '../formats.ts'
import { documentPath, parseDocumentPath } from '../paths.ts'
import { earlierTextInReceipt } from './earlier-text.ts'
import { wantedInNovel } from './own-novel.ts'

/** A text of which every novel has one. */
interface NovelText {
  kind: 'project-rules' | 'project-synopsis'
  file: string
  titles: Record<ToolScope['language'], string>
  told: Record<ToolScope['language'], { hint: string; example: string }>
  /**
   * May give undefined where nothing is stored; `documentOf` turns that into an empty text, so the
   * document can still be read and written.
   */
  read: (connection: Connection, projectId: string) => string | undefined
  write: (connection: Connection, projectId: string, content: string) => void
}

/** As much as a page may send. */
const MAX_CHARS = 200_000

/**
 * Shared by the family and `noteWrittenOverview`. Both must build the same path, since the path is
 * part of the revision.
 */
const OVERVIEW = 'synopsis.md'

export const writingRules = novelText({
  kind: 'project-rules',
  file: 'rules.md',
  titles: { 'en-US': 'Writing rules', 'zh-CN': '写作规则' },
  told: {
    'zh-CN': {
      hint: '作者对整部小说的要求。只改作者点名的几条，其余照原样留着。',
      example: '角色的选择必须有可见的代价。',
    },
    'en-US': {
      hint: 'What the author wants in the whole novel. Change only what the author names, and leave the rest as it stands.',
      example: 'Whatever a character chooses has a price that readers see.',
    },
  },
  read: (connection, projectId) => getProjectInstructions(connection, projectId)?.content,
  write: (connection, projectId, content) => upsertProjectInstructions(connection, { projectId, content }),
})

export const novelOverview = novelText({
  kind: 'project-synopsis',
  file: OVERVIEW,
  titles: { 'en-US': 'Novel overview', 'zh-CN': '小说总纲' },
  told: {
    'zh-CN': {
      hint: '整本书的故事梗概，从开头写到结局，不分章。',
      example: '主人公为寻找失踪的姐姐进入封闭城市，最终揭露封锁的真相。',
    },
    'en-US': {
      hint: 'What happens in the whole book, from its beginning to its end, not chapter by chapter.',
      example: 'She goes into the closed city to look for her sister, and finds out why it was closed.',
    },
  },
  read: (connection, projectId) => getProject(connection, projectId)?.description,
  write: (connection, id, description) => updateProjectMetadata(connection, { id, description }),
})

/** A tool that has written the overview with other things of its novel notes that the model knows it. */
export function noteWrittenOverview(connection: Connection, call: ToolInstance, projectId: string): void {
  // Call it after the overview is stored: it reads the description back and notes the whole of it,
  // from 0 to its length, as shown.
  const path = pathOf(projectId, OVERVIEW)
  const { text, revision } = documentOf(path, getProject(connection, projectId)?.description)
  noteShownText(connection, call, { path, revision, start: 0, end: text.length })
}

const pathOf = (projectId: string, file: string) => documentPath('app', ['projects', projectId, file])

function documentOf(path: string, stored = ''): DocumentText {
  // Stored "a\r\nb" and "a\rb" both read as "a\nb", so the revision does not depend on the kind of
  // line end.
  const text = stored.replace(/\r\n?/g, '\n')
  // The path is digested too, so two documents that are both empty still have different revisions.
  return { text, revision: digestOf([path, text]) }
}

function novelText({ kind, file, titles, told, read, write }: NovelText): DocumentFamily {
  // Goes through `projectOf` first, so a path of another novel throws before any text is read.
  const readNow = (connection: Connection, scope: ToolScope, path: string): DocumentText =>
    documentOf(path, read(connection, projectOf(connection, scope, path)))
  return {
    kind,
    format: {
      type: 'markdown',
      texts: {
        'zh-CN': {
          ...told['zh-CN'],
          guide: `${told['zh-CN'].hint}\n直接编辑正文，无 YAML 头。${WRITING_GUIDE['zh-CN']}空内容清空文档。`,
        },
        'en-US': {
          ...told['en-US'],
          guide: `${told['en-US'].hint}\nEdit the text itself: it has no YAML header. ${WRITING_GUIDE['en-US']} An empty text clears the document.`,
        },
      },
      maxChars: MAX_CHARS,
    },
    find(connection, scope, wanted) {
      // There is one, whatever the model calls it: its title changes with the language of the program.
      const own = wantedInNovel(connection, scope, wanted)
      if (!own) return []
      return [{ path: pathOf(own.projectId, file), locator: { kind, name: titles[scope.language] } }]
    },
    read: (scope, path) => scope.database.read((connection) => readNow(connection, scope, path)),
    write(scope, path, change) {
      return change.commit((connection) => {
        // Read inside the commit, so `apply` judges the text as it is stored now. It may throw, as
        // the undo does when the revision has moved on, and then nothing is written.
        const now = readNow(connection, scope, path)
        const text = change.apply(now)
        // An unchanged text is not stored again, but the caller still gets a revision and
        // `before`.
        if (text !== now.text) write(connection, projectOf(connection, scope, path), text)
        // The revision comes from a second read, not from `text`, because the digest is taken
        // after line ends are evened out. `before` is what `overwritten` and `undo` take from the
        // receipt later.
        return { revision: readNow(connection, scope, path).revision, details: { before: now.text } }
      })
    },
    ...earlierTextInReceipt,
    artifact: ({ path, locator }) => {
      // In projects/p1/rules.md the segment at index 1 is p1, the id of the novel, which serves
      // here as the id of the artifact too.
      const id = parseDocumentPath(path).segments[1]!
      const openTarget = kind === 'project-synopsis' ? 'project' : kind
      return { kind, id, projectId: id, title: locator.name, openTarget }
    },
  }
}

/** Whose text a path means. A conversation reaches no other novel than its own. */
function projectOf(connection: Connection, scope: ToolScope, path: string): string {
  const { segments } = parseDocumentPath(path)
  const projectId = resolveAgentProjectId(connection, scope)
  if (segments[1] !== projectId)
    throw new DocumentError('SCOPE_DENIED', 'Document is outside the current session scope.')
  return projectId
}
