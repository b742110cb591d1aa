/*
 * Lets the assistant search templates and read one of them a window at a time. A search joins the
 * author's own templates with official ones, filters and pages them, and gives for each item the
 * arguments with which a read names it again. A read settles on one template per call, loads its
 * content anew by id, cuts it into parts, and returns one part or the whole as YAML. Each window
 * is noted under the template's path with its content hash, so that a later page of other content
 * is refused.
 */
import { stringify } from 'yaml'
import { z } from 'zod'
import type { TemplateContent, TemplateDetail } from '../../../shared/templates/index.ts'
import { LANGUAGES } from '../../../shared/text/index.ts'
import {
  DocumentError,
  enqueueToolObservation,
  frozenToolIntent,
  noteShownText,
  readShownText,
} from '../../assistant/calls/index.ts'
import type { ToolScope } from '../../assistant/index.ts'
import { readRunTurnContext, type ToolInstance } from '../../assistant/record/index.ts'
import { getOfficialTemplate, getTemplate } from '../../templates/index.ts'
import { defineTool, readDocumentWindow } from '../../tools/index.ts'
import { isWanted, librarySearch, pageOf } from './library-search.ts'
import { wasReadBefore } from './read-before.ts'
import {
  chooseTemplate,
  listOfficial,
  listOwn,
  readArgumentsOf,
  type TemplateItem,
  unavailable,
} from './template-choice.ts'

/**
 * Official items can be present although cloudStatus is unavailable: pages fetched before the
 * service failed are kept, and the status tells the model that the list may go on.
 */
export const listTemplatesTool = (scope: ToolScope) =>
  defineTool({
    description:
      "Find templates for novels by words in them, or by author, tag or language of the book that they were made of: the author's own, the one changed last first, then official ones. Metadata only; page with nextOffset. Pass item.read to read_template.",
    input: librarySearch,
    // Without a language in the search, listOfficial falls back to that of the conversation. The
    // source line stands in for the author, because it is the field in which a template names its
    // book's author.
    async run({ origin, query, ...search }) {
      const own = origin === 'official' ? [] : listOwn(scope, query)
      const official = origin === 'local' ? undefined : await listOfficial(scope, query, search.language)
      const found = [...own, ...(official?.items ?? [])].filter((item) =>
        isWanted({ ...item, author: item.source }, search),
      )
      // Paging comes after joining and filtering, so offsets count matches across both origins and
      // not stored templates.
      const { shown, page: place } = pageOf(found, search)
      const items = shown.map((item) => ({
        title: item.title,
        summary: item.summary,
        useCases: item.useCases,
        source: item.source || undefined,
        sections: item.sections,
        read: readArgumentsOf(item),
      }))
      const page = {
        ...place,
        cloudStatus: official ? (official.isWhole ? 'available' : 'unavailable') : 'not_requested',
      }
      // The index is shared with shown, from which items was mapped one to one; filtering or
      // sorting items in between would give templates the wrong ids. The id goes into the full
      // result alone, while modelView keeps the items without it, since a model names a template
      // by title, origin and filter.
      const withIds = items.map((item, at) => {
        const { origin: from, id } = shown[at]!
        return { ...(from === 'local' && { templateId: id }), ...item }
      })
      return { items: withIds, ...page, modelView: { items, ...page } }
    },
  })

/**
 * The filter takes the same fields that readArgumentsOf hands out, so a search result can be
 * passed on unchanged. Unknown keys are refused. A section may be named by title, by number from
 * 1, or by both.
 */
const readInput = z.strictObject({
  name: z.string().min(1).max(300),
  origin: z.enum(['local', 'official']).optional(),
  filter: z
    .strictObject({
      createdAt: z.int().min(0).optional(),
      source: z.string().max(700).optional(),
      language: z.enum(LANGUAGES).optional(),
    })
    .optional(),
  section: z.string().max(300).optional().describe('Exact title of one section'),
  sectionNumber: z.int().min(1).optional(),
  offset: z.int().min(0).default(0),
  limit: z.int().min(1).max(20_000).default(6000),
})
type ReadInput = z.infer<typeof readInput>

/**
 * As much of a template as is kept for the whole call. The content is left out and loaded by id
 * when it is read.
 */
type Choice = Pick<TemplateItem, 'origin' | 'id' | 'title'>

/**
 * Names the template in the approval target and in the record of shown text alike, so both must
 * use this one form. The origin is part of it, which keeps a local and an official template with
 * equal ids apart.
 */
const pathOf = ({ origin, id }: Choice) => `app://research-library/${origin}/templates/${id}`

export const readTemplate = (scope: ToolScope) =>
  defineTool<ReadInput>({
    description:
      'Read a template by exact title after approval: its methods, and what a novel gets from it. Text uses offset/limit; nextOffset continues. A long one lists its sections, each of which can be read alone. Read permission does not grant editing.',
    input: readInput,
    async target(given, call) {
      const choice = await choose(scope, call, given)
      const references = scope.runId
        ? scope.database.read((connection) => readRunTurnContext(connection, scope.runId!)?.references)
        : []
      // The question to the author is dropped when this run's turn refers to the template, or when
      // it was read before. Otherwise the asks key is absent. Without a run there are no
      // references to look at.
      const isPointedAt = references?.some((one) => one.type === 'template' && one.templateId === choice.id)
      return {
        path: pathOf(choice),
        title: choice.title.slice(0, 300),
        ...((isPointedAt || wasReadBefore(scope.database, call, choice.id)) && { asks: 'never' }),
      }
    },
    async run(given, { call }) {
      const { offset, limit } = given
      const choice = await choose(scope, call, given)
      // The hash and the limitation are taken out first, so that neither shows up in the YAML of
      // the whole template.
      const { contentHash, limitation, ...content } = await readContent(scope, choice)
      const parts = partsOf(content, scope.language)
      const part = chosenPart(parts, given)
      const page = readDocumentWindow(part?.text ?? yamlOf(content), offset, limit)
      await enqueueToolObservation(scope, (connection) => {
        const path = pathOf(choice)
        const known = readShownText(connection, call.sessionId, path)
        // Offset 0 starts afresh and may meet a new revision. A later page must have the hash
        // noted for this path, or the model would join halves of two editions. The check stands
        // before the new note, which would otherwise hide the change.
        if (offset > 0 && known && known.revision !== contentHash)
          throw new DocumentError('STALE_PAGE', 'Template changed between pages. Restart at offset 0.')
        // Counted from the window that was really given, not from the limit: 1500 characters from
        // offset 6000 end at 7500.
        const end = page.offset + page.content.length
        noteShownText(connection, call, { path, revision: contentHash, start: page.offset, end })
      })
      // The list of sections is added just to the first window of a whole template that does not
      // fit into it. With one section chosen, or on later pages, it is left out.
      const hasMore = page.nextOffset !== null
      return {
        status: 'available',
        name: choice.title,
        section: part?.title,
        ...page,
        end: page.nextOffset ?? page.totalChars,
        hasMore,
        ...(hasMore && offset === 0 && !part && { sections: indexOf(parts) }),
        limitation,
      }
    },
  })

/** Worked out once for each call: between the author's yes and the reading, another template may get that title. */
const choose = (scope: ToolScope, call: ToolInstance, given: ReadInput): Promise<Choice> =>
  frozenToolIntent(scope.database, call, given, async () => {
    const { origin, id, title } = await chooseTemplate(scope, given)
    return { origin, id, title }
  })

/**
 * Both origins are brought to one shape. An own template can have been deleted since it was
 * chosen, so a missing one is an error here too. A limitation comes from the provenance of own
 * templates; official ones carry none.
 */
async function readContent(
  { database }: ToolScope,
  { origin, id }: Choice,
): Promise<TemplateContent & Pick<TemplateDetail, 'contentHash'> & { limitation?: string }> {
  if (origin === 'official') {
    const result = await getOfficialTemplate(database, id)
    if (result.status !== 'available') throw unavailable()
    const { title, sections, structure, contentHash } = result.template
    return { title, sections, structure, contentHash }
  }
  const template = database.read((connection) => getTemplate(connection, id))
  if (!template) throw new DocumentError('DOCUMENT_NOT_FOUND', 'Template is unavailable.')
  const { title, sections, structure, contentHash, provenance } = template
  return { title, sections, structure, contentHash, limitation: provenance?.limitation }
}

/** A line that is folded reads like another paragraph. */
const yamlOf = (value: object): string => stringify(value, { lineWidth: 0 })

/**
 * The place in the list matters: a part's sectionNumber is its index plus 1, both when it is
 * listed and when it is chosen.
 */
interface TemplatePart {
  title: string
  text: string
}

/** Its methods one by one, and behind them all that a novel gets. */
const partsOf = (
  { sections, structure }: TemplateContent,
  language: ToolScope['language'],
): TemplatePart[] => [
  ...sections.map(({ title, content }) => ({ title, text: content })),
  ...(structure
    ? [{ title: language === 'zh-CN' ? '模板内容' : 'Template content', text: yamlOf(structure) }]
    : []),
]

/**
 * Numbers are given before the cut to 30, and the cut takes from the end, so a part beyond it can
 * still be read by its number.
 */
const indexOf = (parts: readonly TemplatePart[]) =>
  parts
    .map(({ title, text }, at) => ({ section: title, sectionNumber: at + 1, characters: text.length }))
    .slice(0, 30)

/**
 * Undefined means the whole template. With two parts called Pacing at 2 and 5, the title alone is
 * ambiguous, the title with number 5 finds one, and the title with number 3 finds nothing. Both
 * failures return the list of parts to choose from.
 */
function chosenPart(
  parts: readonly TemplatePart[],
  { section, sectionNumber }: ReadInput,
): TemplatePart | undefined {
  if (section === undefined && sectionNumber === undefined) return undefined
  const matching = parts.filter(
    ({ title }, at) =>
      (section === undefined || section === title) &&
      (sectionNumber === undefined || sectionNumber === at + 1),
  )
  if (matching.length === 1) return matching[0]
  throw new DocumentError(
    matching.length > 1 ? 'AMBIGUOUS_NAME' : 'DOCUMENT_NOT_FOUND',
    'Choose one section by its original title and sectionNumber.',
    { modelView: { candidates: indexOf(parts) } },
  )
}
