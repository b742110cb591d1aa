import { DocumentError, enqueueToolObservation } from '../../assistant/calls/index.ts'
import type { ToolScope } from '../../assistant/index.ts'
import { readRunTurnContext, type ToolInstance } from '../../assistant/record/index.ts'
import type { Connection } from '../../runtime/index.ts'
import {
  DECONSTRUCT,
  isDeconstructing,
  isResearchRun,
  NO_ROOM,
  OVERLAP,
  rememberReadText,
} from '../material/index.ts'
import {
  beginResearchWorkspace,
  findDelegatedReading,
  isMainResearchScope,
  listUnfinishedTasks,
  recordResearchReadSpan,
  type ResearchAuthority,
  type ResearchWorkspace,
  resumeResearchWorkspace,
} from '../tasks/index.ts'
import { dropPage, initializeAcquisition, placePage, type WebPage } from './acquisition.ts'
import { retainPageText } from './held-pages.ts'

const CHANGED =
  'This page has changed since you read it, so what you read of it before no longer counts for the report. Read it again from its beginning to its end.'

/**
 * Makes what was read of a page evidence for the report on its book. Null when nobody takes a book apart here, or one from a
 * file. The pages of one conversation belong to one book until that is finished.
 */
export async function recordReadPage(
  scope: ToolScope,
  page: WebPage,
  { start, end }: { start: number; end: number },
  call: ToolInstance,
): Promise<{ readSpanId: string; taskId: string; warning?: string } | null> {
  if (end <= start) return null
  return enqueueToolObservation(scope, (connection) => {
    const authority = findDelegatedReading(connection, scope.sessionId) ?? openBook(connection, scope, page)
    if (!authority) return null
    const { taskId } = authority
    initializeAcquisition(connection, authority, page.url)
    const { chapterId, hasChanged } = placePage(connection, taskId, page)
    const passage = { chapterId, start, end, text: page.text.slice(start, end) }
    const { id: readSpanId } = recordResearchReadSpan(connection, authority, passage, call)
    const seam = start > 0 ? page.text.slice(Math.max(0, start - OVERLAP), start + OVERLAP) : ''
    // The text at last: memory takes nothing back, and a refusal leaves the page as it was before.
    if (
      (seam && !rememberReadText(call, seam, [page.title])) ||
      !retainPageText(chapterId, authority.sessionId, page.text)
    )
      throw new DocumentError(NO_ROOM.code, NO_ROOM.message)
    const isWhole = start === 0 && end === page.text.length
    return { readSpanId, taskId, ...(hasChanged && !isWhole && { warning: CHANGED }) }
  })
}

/** The page could not be read this time. It may belong to a book that this run has not gone on with yet. */
export async function forgetReadPage(scope: ToolScope, url: string): Promise<void> {
  await enqueueToolObservation(scope, (connection) => {
    const delegated = findDelegatedReading(connection, scope.sessionId)
    const books = delegated ? [delegated] : listUnfinishedTasks(connection, scope.sessionId)
    for (const { taskId } of books) dropPage(connection, taskId, url)
  })
}

/** That on the web which the conversation takes apart. With its first page it begins. */
function openBook(connection: Connection, scope: ToolScope, page: WebPage): ResearchAuthority | undefined {
  if (!isMainResearchScope(scope) || !isResearchRun(connection, scope.runId)) return undefined
  const known = resumeResearchWorkspace(connection, scope, [page.url, page.requestedUrl])
  const source = { kind: 'web', url: page.url } as const
  const workspace =
    known && !known.isFinished
      ? known
      : isBookOnWeb(connection, scope)
        ? beginResearchWorkspace(connection, scope, { source, title: page.title })
        : null
  return workspace && isOnWeb(workspace) ? workspace.authority : undefined
}

/** Beside a book from a file, and once a report is published, the web is for looking things up. */
function isBookOnWeb(connection: Connection, { sessionId, runId }: ToolScope & { runId: string }): boolean {
  if (!isDeconstructing(connection, { sessionId, runId })) return false
  const { references = [], commandInvocation } = readRunTurnContext(connection, runId) ?? {}
  if (references.some(({ type }) => type === 'research_source')) return false
  // Who goes on with a file says no command again.
  const isAtFile = listUnfinishedTasks(connection, sessionId).some(({ revisionId }) => revisionId !== null)
  return !isAtFile || commandInvocation?.slug === DECONSTRUCT
}

const isOnWeb = ({ config }: ResearchWorkspace): boolean =>
  (config.source as { kind?: string } | undefined)?.kind === 'web'
