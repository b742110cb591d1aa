/*
 * Offers published templates, read through the ports, and turns one into a template of the
 * author's own. Listing walks the directory page by page until one holds a match, and reading
 * checks that the template is whole. Copying uses that same checked read before it writes, and it
 * awaits the service before it opens the write transaction. A failing port becomes a status when
 * listing or reading, while copying throws a refusal.
 */
import {
  type OfficialTemplateList,
  type OfficialTemplateResult,
  type TemplateDetail,
} from '../../shared/templates/index.ts'
import { refusal } from '../ipc/index.ts'
import { type Env, type LocalDatabase, systemEnv, warnErrorMetadata } from '../runtime/index.ts'
import { templatePorts } from './ports.ts'
import { detailOfRow, findByIntent, hashOfContent } from './store/template-rows.ts'
import { createTemplate } from './store/templates.ts'

/**
 * Looked at only before a page is asked for, so a slow last page can run past it.
 */
const SEARCH_MS = 15_000

/** The next page of the directory on which anything fits the query. */
export async function listOfficialTemplates(
  database: LocalDatabase,
  { locale, cursor, query = '' }: { locale: string; cursor?: string; query?: string },
  env: Env = systemEnv,
): Promise<OfficialTemplateList> {
  // An empty query becomes '', which every text includes, so the first page with anything on it is
  // returned.
  const wanted = query.trim().toLocaleLowerCase()
  const deadline = env.monotonic() + SEARCH_MS
  try {
    // If pages one and two have no match and page three has two, those two go out with page
    // three's cursor. Running out of time ends in 'unavailable', not 'empty', because the rest of
    // the directory was never seen.
    for (let next = cursor; env.monotonic() < deadline;) {
      const { templates, nextCursor } = await templatePorts.readOfficialTemplates(database, {
        locale,
        cursor: next,
      })
      const items = templates.filter(({ title, description, sourceDisplay }) =>
        `${title} ${description} ${sourceDisplay}`.toLocaleLowerCase().includes(wanted),
      )
      // Matches with ids a, b, a give a set of 2 for 3 items, and the page is turned down. Only
      // the matches of this one page are compared.
      if (new Set(items.map(({ id }) => id)).size < items.length)
        return { status: 'error', code: 'invalid_response' }
      if (items.length) return { status: 'available', items, nextCursor }
      if (nextCursor === null) return { status: 'empty' }
      next = nextCursor
    }
  } catch (error) {
    // Offline, or the service has answered with something else.
    warnErrorMetadata('[templates] Official templates can’t be listed', error)
  }
  return { status: 'unavailable' }
}

/** What doesn't hold together never gets among the author's own. */
export async function getOfficialTemplate(
  database: LocalDatabase,
  id: string,
): Promise<OfficialTemplateResult> {
  try {
    const result = await templatePorts.readOfficialTemplate(database, id)
    if (result.status !== 'available') return result
    // The hash covers title, sections and structure, so a change to any other field goes unnoticed
    // here.
    const { template } = result
    const isWhole =
      template.id === id &&
      template.sectionCount === template.sections.length &&
      template.contentHash === hashOfContent(template)
    return isWhole ? result : { status: 'error', code: 'invalid_response' }
  } catch (error) {
    warnErrorMetadata('[templates] An official template can’t be read', error, { ids: { template: id } })
    return { status: 'error', code: 'service_error' }
  }
}

export async function copyOfficialTemplate(
  database: LocalDatabase,
  { id, intentId }: { id: string; intentId: string },
): Promise<TemplateDetail> {
  // Looked up before the service is asked, so repeating a finished copy needs no connection.
  const known = database.read((db) => findByIntent(db, intentId))
  if (known) {
    const copy = detailOfRow(known)
    if (known.deletedAt === null && copy.derivedFrom?.kind === 'official' && copy.derivedFrom.id === id)
      return copy
    throw refusal('gone', 'Official copy intent is unavailable.')
  }
  const official = await getOfficialTemplate(database, id)
  if (official.status !== 'available') throw refusal('gone', 'Official template is unavailable.')
  const { title, sections, structure } = official.template
  const derivedFrom = { kind: 'official', id } as const
  // Another call with the same intent may have written while the service was awaited.
  // createTemplate looks the intent up again inside the transaction, so no second copy appears.
  return database.writeTransaction((db) =>
    createTemplate(db, { title, sections, structure, intentId }, { derivedFrom }),
  )
}
