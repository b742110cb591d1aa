/*
 * Serves the outlines of volumes and chapters as YAML documents that are read here but changed by
 * another tool. One factory builds both families, which differ in folder, table and the name of
 * the summary field. `outlinePath` builds the paths and `outlineTarget` takes them apart again,
 * holding them to the novel of the conversation; the deletion code relies on both. Reading turns a
 * database row into YAML and digests the row, not the YAML, as the revision.
 */
import { digestOf, DocumentError, resolveAgentProjectId } from '../../../../assistant/calls/index.ts'
import type { ToolScope } from '../../../../assistant/index.ts'
import { presentChapterId } from '../../../../novel/index.ts'
import type { Connection } from '../../../../runtime/index.ts'
import { parseDocumentYaml, serializeDocumentYaml } from '../../../yaml/parse.ts'
import type { DocumentFamily } from '../../family.ts'
import { matchesLocator } from '../../locators.ts'
import { documentPath, parseDocumentPath } from '../../paths.ts'
import { findByChapter } from '../chapters.ts'
import { wantedInNovel } from '../own-novel.ts'

export type OutlineKind = 'volume-outline' | 'chapter-outline'

/**
 * Used both ways: to build a path from a kind, and to find the kind from the folder in a path.
 */
const FOLDERS = { 'volume-outline': 'volumes', 'chapter-outline': 'chapters' } as const

/**
 * For volume v1 of project p1 the segments are projects, p1, volumes, v1 and outline.yaml. Code
 * below takes them by position, so the order matters.
 */
export const outlinePath = (projectId: string, kind: OutlineKind, id: string): string =>
  documentPath('app', ['projects', projectId, FOLDERS[kind], id, 'outline.yaml'])

/** What an outline path means, in the novel of the conversation. */
export function outlineTarget(
  connection: Connection,
  scope: ToolScope,
  path: string,
): { projectId: string; kind: OutlineKind; id: string } {
  const { scheme, segments, directory } = parseDocumentPath(path)
  const [root, projectId, folder, id, file] = segments
  const kind = (['volume-outline', 'chapter-outline'] as const).find((known) => FOLDERS[known] === folder)
  // Exactly five segments and no directory: a path that stops short or goes on behind the file
  // name is not found.
  const isWhole = scheme === 'app' && !directory && segments.length === 5
  if (!isWhole || root !== 'projects' || !kind || file !== 'outline.yaml')
    throw new DocumentError('DOCUMENT_NOT_FOUND', 'Use a returned volume or chapter outline path.')
  // Comes after the test of the shape, so a malformed path is reported as not found, whatever
  // novel it names.
  if (projectId !== resolveAgentProjectId(connection, scope))
    throw new DocumentError('SCOPE_DENIED', 'Document is outside the current session scope.')
  // A chapter id passes through `presentChapterId` and a volume id stays as it is, so callers
  // should go on with the returned id, not with the one in the path.
  return { projectId, kind, id: kind === 'chapter-outline' ? presentChapterId(connection, id!) : id! }
}

type Row = Record<string, unknown> & { id: string; title: string }

/**
 * Returns the whole row because its callers digest it: a change in a column that no YAML shows
 * still gives a new revision.
 */
export function readVolumeRow(connection: Connection, projectId: string, volumeId: string): Row {
  const row = connection
    .prepare(
      "SELECT * FROM outline_nodes WHERE id = ? AND project_id = ? AND node_type = 'volume' AND deleted_at IS NULL",
    )
    .get(volumeId, projectId) as Row | undefined
  if (!row) throw new DocumentError('DOCUMENT_NOT_FOUND', 'Volume is unavailable in this project.')
  return row
}

/** Without the text: an outline stays the same while the chapter is written. */
function readChapterRow(connection: Connection, projectId: string, chapterId: string): Row {
  // The columns named here make up the revision. `order_index` is among them, so a chapter that
  // moves gets a new revision although its YAML reads the same.
  const row = connection
    .prepare(
      `SELECT id, project_id, volume_id, title, outline_summary, estimated_word_count, order_index, version,
         pov_type, pov_asset_id
       FROM chapters WHERE id = ? AND project_id = ? AND deleted_at IS NULL`,
    )
    .get(chapterId, projectId) as Row | undefined
  if (!row) throw new DocumentError('DOCUMENT_NOT_FOUND', 'Chapter is unavailable in this project.')
  return row
}

/**
 * One shape for both tables: the queries rename the title, and the summary of a chapter, to fit
 * it.
 */
interface OutlineRow {
  id: string
  name: string
  summary: string | null
}

/**
 * Only volumes are sorted, because `findVolumes` lists them in this order. The chapter rows serve
 * `narrow` alone, which keeps the order of the documents it is given.
 */
const SELECTS: Record<OutlineKind, string> = {
  'volume-outline': `SELECT id, title AS name, summary FROM outline_nodes
    WHERE project_id = ? AND node_type = 'volume' AND deleted_at IS NULL ORDER BY order_index, id`,
  'chapter-outline': `SELECT id, title AS name, outline_summary AS summary FROM chapters
    WHERE project_id = ? AND deleted_at IS NULL`,
}

const readOutlines = (connection: Connection, projectId: string, kind: OutlineKind) =>
  connection.prepare(SELECTS[kind]).all(projectId) as OutlineRow[]

const MAX_CHARS = 200_000

const HINTS: Record<OutlineKind, Record<ToolScope['language'], string>> = {
  'volume-outline': {
    'zh-CN':
      '分卷 metadata YAML：title、summary、estimatedWordCount。只读；修改卷章请使用 manage_outline_nodes。',
    'en-US':
      'A volume as YAML: title, summary, estimatedWordCount. Read only: change volumes and chapters with manage_outline_nodes.',
  },
  'chapter-outline': {
    'zh-CN':
      '章节 metadata YAML：title、outlineSummary、estimatedWordCount。只读；修改卷章请使用 manage_outline_nodes。正文是 kind 为 chapter 的文档。',
    'en-US':
      'A chapter as YAML: title, outlineSummary, estimatedWordCount. Read only: change volumes and chapters with manage_outline_nodes. The prose is the document of kind "chapter".',
  },
}

const findVolumes: DocumentFamily['find'] = (connection, scope, query) => {
  const kind = 'volume-outline'
  const own = wantedInNovel(connection, scope, query)
  // No novel to search in means no results, not an error.
  if (!own) return []
  const { projectId, wanted } = own
  return (
    readOutlines(connection, projectId, kind)
      .map(({ id, name }) => ({ path: outlinePath(projectId, kind, id), locator: { kind, name } }))
      // A volume may be asked for as chapters are, by the volume that they are in.
      .filter(({ locator }) => matchesLocator({ ...locator, filter: { volume: locator.name } }, wanted))
  )
}

/** They are changed by a tool of their own. */
function outlines(kind: OutlineKind): DocumentFamily {
  const isVolume = kind === 'volume-outline'
  // Built with the same serializer as `read`, and with the same field names, so the example has
  // the form of a real document.
  const exampleOf = (title: string, summary: string) =>
    serializeDocumentYaml({
      title,
      [isVolume ? 'summary' : 'outlineSummary']: summary,
      estimatedWordCount: 3000,
    }).trimEnd()
  return {
    kind,
    changedWith: 'manage_outline_nodes',
    format: {
      type: 'yaml',
      texts: {
        'zh-CN': {
          hint: HINTS[kind]['zh-CN'],
          example: exampleOf(
            isVolume ? '第一卷' : '抵达',
            '主人公调查阻力背后的原因，并付出一次可见的代价。',
          ),
        },
        'en-US': {
          hint: HINTS[kind]['en-US'],
          example: exampleOf(
            isVolume ? 'Volume One' : 'Arrival',
            'She finds out who stands in her way and why, and pays for it where readers see it.',
          ),
        },
      },
      maxChars: MAX_CHARS,
    },
    find: isVolume
      ? findVolumes
      : findByChapter(kind, (projectId, chapterId) => outlinePath(projectId, kind, chapterId)),
    async narrow(scope, documents, isIn) {
      // Reads the outlines of the whole novel at once, instead of opening each document to search
      // it.
      const rows = scope.database.read((connection) =>
        readOutlines(connection, resolveAgentProjectId(connection, scope), kind),
      )
      // Title and summary are searched as one text. A missing summary counts as empty; otherwise a
      // search for "null" would find it.
      const speaking = new Set(
        rows.filter(({ name, summary }) => isIn(`${name}\n${summary ?? ''}`)).map(({ id }) => id),
      )
      // Index 3 is the id: c1 in projects/p1/chapters/c1/outline.yaml.
      return documents.filter(({ path }) => speaking.has(parseDocumentPath(path).segments[3]!))
    },
    read: (scope, path) =>
      scope.database.read((connection) => {
        const { projectId, id } = outlineTarget(connection, scope, path)
        // Both readers throw for a row that is deleted or belongs to another novel, so there is a
        // row from here on.
        const row = (isVolume ? readVolumeRow : readChapterRow)(connection, projectId, id)
        // A row without this column gives null, so the field has a value in either kind.
        const { title, estimated_word_count: estimatedWordCount = null } = row
        const summary = isVolume ? { summary: row.summary } : { outlineSummary: row.outline_summary }
        const text = serializeDocumentYaml({ title, ...summary, estimatedWordCount })
        // Takes in the whole row, so the revision can change while the text stays the same.
        return { text, revision: digestOf([path, 1, row]) }
      }),
    artifact({ path, locator: { name: title } }) {
      const [, projectId, , id] = parseDocumentPath(path).segments
      return { kind: 'outline', id: id!, projectId: projectId!, title }
    },
    shown(_scope, _path, text) {
      const outline = parseDocumentYaml(text, MAX_CHARS) as Record<string, string | number | null>
      // A volume has no `outlineSummary`, so its `summary` steps in. The default covers only a
      // missing field: a chapter whose `outlineSummary` is null keeps null, which is shown as an
      // empty text. An estimate of 3000 is shown as "3000", while null or 0 leaves the words out.
      const { summary, outlineSummary = summary, estimatedWordCount: words } = outline
      return [
        { field: 'outline', after: String(outlineSummary ?? '') },
        ...(words ? [{ field: 'words', after: String(words) } as const] : []),
      ]
    },
  }
}

export const volumeOutlines = outlines('volume-outline')
export const chapterOutlines = outlines('chapter-outline')
