import { stringify } from 'yaml'
import { digestOf, DocumentError } from '../../assistant/calls/index.ts'
import type { ToolScope } from '../../assistant/index.ts'
import { type Connection, statement } from '../../runtime/index.ts'
import { getTemplate } from '../../templates/index.ts'
import { documentPath, parseDocumentPath } from '../../tools/index.ts'
import { reportDocument } from '../reports/report-documents.ts'
import { getResearchReport } from '../reports/reports.ts'
import { listWorkingNotes } from './working-notes.ts'

// Earlier versions kept what came of a book in folders: the notes of each group that was read, the report, its template.

interface ListedResearch {
  path: string
  title: string
  directory: boolean
}

const pathOf = (...segments: string[]) => documentPath('app', ['research', ...segments])
const folderOf = (...segments: string[]) => documentPath('app', ['research', ...segments], true)
/**
 * Without aliases an object that occurs twice is written out twice, and a lineWidth of 0 keeps
 * long strings from being folded.
 */
const yamlOf = (value: object): string => stringify(value, { aliasDuplicateObjects: false, lineWidth: 0 })
const notFound = (message: string) => new DocumentError('DOCUMENT_NOT_FOUND', message)

/** They belong to the conversation that has the book taken apart, in all of its runs, and to none of its helpers. */
export function assertResearchDocumentScope(connection: Connection, scope: ToolScope, taskId: string): void {
  if (listOwnTasks(connection, scope).includes(taskId)) return
  throw new DocumentError('SCOPE_DENIED', 'Research documents belong to their main general conversation.')
}

/**
 * Any scope but the author's global one gets an empty list, not an error. A deleted task is left
 * out, so the check above refuses its documents as soon as it is fenced.
 */
const listOwnTasks = (connection: Connection, { scopeType, projectId, role, sessionId }: ToolScope) =>
  scopeType === 'global' && projectId === null && role === 'author'
    ? (statement(
        connection,
        `SELECT t.id FROM deconstruction_tasks t JOIN research_run_owners o ON o.task_id = t.id
         WHERE o.session_id = ? AND t.deleted_at IS NULL ORDER BY t.id`,
      )
        .pluck()
        .all(sessionId) as string[])
    : []

export const publicationManifest = ({ hasTemplate }: { hasTemplate: boolean }): string =>
  yamlOf({
    status: 'published',
    report: 'report.md',
    ...(hasTemplate && { template: 'template.yaml' }),
  })

/** What was published of a book, by the names of its files; null before there is a report. */
function readPublication(connection: Connection, taskId: string): Map<string, string> | null {
  const reportId = statement(connection, 'SELECT report_revision_id FROM deconstruction_tasks WHERE id = ?')
    .pluck()
    .get(taskId) as string | null
  const report = reportId === null ? null : getResearchReport(connection, reportId)
  if (!report) return null
  // Only the first linked template is published. If it can't be found, the manifest doesn't name
  // one either, so manifest and files agree.
  const [linked] = report.templates
  const template = linked && getTemplate(connection, linked.id)
  const files = new Map([
    ['publication.yaml', publicationManifest({ hasTemplate: Boolean(template) })],
    ['report.md', reportDocument(report)],
  ])
  if (template) {
    const { title, sections, structure } = template
    files.set('template.yaml', yamlOf({ title, sections, structure }))
  }
  return files
}

/** By the groups in which the book was read. */
function readNotes(connection: Connection, taskId: string): Map<string, string> {
  const groups = listWorkingNotes(connection, taskId).flatMap(({ groupId, notes }): [string, string][] => {
    if (groupId === undefined) return []
    const { summary, ...lists } = notes
    const said = typeof summary === 'string' ? summary : ''
    // The lists go into the front matter and the summary becomes the body: a summary 'She waits.'
    // with empty findings gives '---\nfindings: []\n---\n\nShe waits.'
    return [[groupId, `---\n${yamlOf(lists)}---\n\n${said}`]]
  })
  return new Map(groups)
}

export function readResearchDocument(
  connection: Connection,
  scope: ToolScope,
  path: string,
): { path: string; text: string; revision: string } {
  const { scheme, segments, directory } = parseDocumentPath(path)
  const [root, taskId = '', folder, name = '', file] = segments
  // Segments count from 'research': a published file has four, as in
  // research/t/publication/report.md, and notes have five, as in research/t/groups/g/notes.md. A
  // longer or shorter path is refused.
  const isPublished = folder === 'publication' && segments.length === 4
  const isNotes = folder === 'groups' && segments.length === 5 && file === 'notes.md'
  if (scheme !== 'app' || directory || root !== 'research' || !(isPublished || isNotes))
    throw notFound('Use a returned research path.')
  assertResearchDocumentScope(connection, scope, taskId)
  const files = isNotes ? readNotes(connection, taskId) : readPublication(connection, taskId)
  if (!files) throw notFound('This research has not been published.')
  const text = files.get(name)
  if (text === undefined)
    throw notFound(isNotes ? 'Notes have not been committed.' : 'The published template is unavailable.')
  // The path is part of the digest, so equal texts at two paths have different revisions.
  return { path, text, revision: digestOf([path, text]) }
}

export function listResearchDocuments(
  connection: Connection,
  scope: ToolScope,
  path: string,
): ListedResearch[] {
  const { scheme, segments, directory } = parseDocumentPath(path)
  const [root, taskId, folder, groupId] = segments
  if (scheme !== 'app' || !directory || root !== 'research')
    throw new DocumentError('INVALID_DIRECTORY', 'Use a returned research directory.')
  const folders = (entries: [title: string, path: string][]) =>
    entries.map(([title, inner]) => ({ path: inner, title, directory: true }))
  if (taskId === undefined)
    return folders(listOwnTasks(connection, scope).map((id) => ['研究材料与分析', folderOf(id)]))
  assertResearchDocumentScope(connection, scope, taskId)
  // The top folder of a task shows 'publication' only once there is a report, so that has to be
  // known before the folder is looked at.
  const published = readPublication(connection, taskId)
  const groups = readNotes(connection, taskId)
  if (folder === undefined)
    return folders([
      ['阅读组分析', folderOf(taskId, 'groups')],
      ...(published ? [['已发布报告与模板', folderOf(taskId, 'publication')] as [string, string]] : []),
    ])
  // Before there is a report this is an empty list, whereas reading a file there throws.
  if (folder === 'publication' && groupId === undefined)
    return [...(published?.keys() ?? [])].map((title) => ({
      path: pathOf(taskId, folder, title),
      title,
      directory: false,
    }))
  if (folder !== 'groups' || segments.length > 4)
    throw new DocumentError('INVALID_DIRECTORY', 'Use the returned groups directory.')
  if (groupId === undefined)
    return folders([...groups.keys()].map((id) => ['已保存分析', folderOf(taskId, folder, id)]))
  // A group without notes gives an empty list, too, and no error.
  return groups.has(groupId)
    ? [{ path: pathOf(taskId, folder, groupId, 'notes.md'), title: '阅读组分析', directory: false }]
    : []
}
