import { stringify } from 'yaml'
import { z } from 'zod'
import type {
  OfficialTemplateSummary,
  TemplateContent,
  TemplateSummary,
} from '../../../shared/templates/index.ts'
import { DocumentError, frozenToolIntent } from '../../assistant/calls/index.ts'
import type { ToolScope } from '../../assistant/index.ts'
import { readRunTurnContext } from '../../assistant/record/index.ts'
import {
  countTemplates,
  getOfficialTemplate,
  getTemplate,
  listOfficialTemplates,
  listTemplates,
} from '../../templates/index.ts'
import { defineTool, readDocumentWindow } from '../../tools/index.ts'

const name = z.string().min(1).max(300)
const origin = z.enum(['local', 'official']).optional()
const filter = z.strictObject({ createdAt: z.int().min(0).optional() }).optional()

const ownArguments = ({ title, createdAt }: TemplateSummary) => ({
  name: title,
  origin: 'local',
  filter: { createdAt },
})
const officialArguments = ({ title }: OfficialTemplateSummary) => ({ name: title, origin: 'official' })

/** At most a hundred of the author's own, and how to find those that are left out. */
const listOwn = (
  { database }: ToolScope,
  query?: string,
): { items: TemplateSummary[]; limitation?: string } =>
  database.read((connection) => {
    const { items, nextCursor } = listTemplates(connection, { query, limit: 100 })
    if (nextCursor === null) return { items }
    const limitation = `The author has ${countTemplates(connection)} own templates, and a list shows only the ${items.length} changed last. A query of words in the others finds them.`
    return { items, limitation }
  })

/** Those in the language of the conversation, as far as the service can be reached. */
async function listOfficial(
  { database, language }: ToolScope,
  query?: string,
): Promise<{ items: OfficialTemplateSummary[]; isWhole: boolean }> {
  const items: OfficialTemplateSummary[] = []
  for (let cursor: string | undefined; ;) {
    const page = await listOfficialTemplates(database, { locale: language, cursor, query })
    if (page.status === 'empty') return { items, isWhole: true }
    if (page.status !== 'available') return { items, isWhole: false }
    items.push(...page.items)
    if (page.nextCursor === null) return { items, isWhole: true }
    cursor = page.nextCursor
  }
}

export const listTemplatesTool = (scope: ToolScope) =>
  defineTool({
    description:
      "Find templates for novels by words in them: the author's own, the one changed last first, then official ones. Metadata only; page with nextOffset. Pass item.read to read_template.",
    input: z.strictObject({
      origin,
      query: z.string().max(300).optional(),
      offset: z.int().min(0).default(0),
      limit: z.int().min(1).max(30).default(20),
    }),
    async run({ origin: wanted, query, offset, limit }) {
      const own = wanted === 'official' ? undefined : listOwn(scope, query)
      const official = wanted === 'local' ? undefined : await listOfficial(scope, query)
      const found = [
        ...(own?.items ?? []).map((template) => ({
          link: { templateId: template.id },
          item: {
            title: template.title,
            summary: template.summary,
            useCases: template.useCases,
            sections: template.sectionCount,
            read: ownArguments(template),
          },
        })),
        ...(official?.items ?? []).map((template) => ({
          link: {},
          item: {
            title: template.title,
            summary: template.description,
            source: template.sourceDisplay,
            sections: template.sectionCount,
            read: officialArguments(template),
          },
        })),
      ]
      const end = offset + limit
      const shown = found.slice(offset, end)
      const page = {
        nextOffset: end < found.length ? end : null,
        hasMore: end < found.length,
        cloudStatus: official ? (official.isWhole ? 'available' : 'unavailable') : 'not_requested',
        limitation: own?.limitation,
      }
      return {
        items: shown.map(({ link, item }) => ({ ...link, ...item })),
        ...page,
        modelView: { items: shown.map(({ item }) => item), ...page },
      }
    },
  })

const readInput = z.strictObject({
  name,
  origin,
  filter,
  offset: z.int().min(0).default(0),
  limit: z.int().min(1).max(20_000).default(6000),
})

type Choice = { origin: 'local' | 'official'; id: string; title: string }

export const readTemplate = (scope: ToolScope) =>
  defineTool<z.infer<typeof readInput>>({
    description:
      'Read a template by exact title after approval: its methods, and what a novel gets from it. Text uses offset/limit; nextOffset continues. Read permission does not grant editing.',
    input: readInput,
    async target(given, call) {
      const {
        origin: from,
        id,
        title,
      } = await frozenToolIntent(scope.database, call, given, () => chooseTemplate(scope, given))
      const references = scope.runId
        ? scope.database.read((connection) => readRunTurnContext(connection, scope.runId!)?.references)
        : []
      const isPointedAt = references?.some((one) => one.type === 'template' && one.templateId === id)
      const path = `app://research-library/${from}/templates/${id}`
      return { path, title: title.slice(0, 300), ...(isPointedAt && { asks: 'never' }) }
    },
    async run(given, { call }) {
      const { offset, limit } = given
      const choice = await frozenToolIntent(scope.database, call, given, () => chooseTemplate(scope, given))
      const { title, sections, structure, limitation } = await readContent(scope, choice)
      // A line that is folded reads like another paragraph.
      const text = stringify({ title, sections, structure }, { lineWidth: 0 })
      const page = readDocumentWindow(text, offset, limit)
      return {
        status: 'available',
        name: title,
        ...page,
        end: page.nextOffset ?? page.totalChars,
        hasMore: page.nextOffset !== null,
        limitation,
      }
    },
  })

/** Among the author's own first: a template of theirs needs no service. */
async function chooseTemplate(
  scope: ToolScope,
  given: { name: string; origin?: 'local' | 'official'; filter?: { createdAt?: number } },
): Promise<Choice> {
  const isCalled = ({ title }: { title: string }) => title === given.name
  const own =
    given.origin === 'official'
      ? []
      : scope.database
          .read((connection) => listTemplates(connection, { query: given.name, limit: 100 }))
          .items.filter(isCalled)
  const createdAt = given.filter?.createdAt
  const matching = own.filter((one) => createdAt === undefined || one.createdAt === createdAt)
  if (matching.length === 1) return { origin: 'local', id: matching[0]!.id, title: matching[0]!.title }
  if (given.origin !== 'local' && own.length === 0) {
    const { items, isWhole } = await listOfficial(scope, given.name)
    const [only, ...others] = items.filter(isCalled)
    if (only && others.length === 0) return { origin: 'official', id: only.id, title: only.title }
    if (!isWhole) throw unavailable()
  }
  throw new DocumentError(
    'CHOOSE_TEMPLATE',
    'Choose one exact title and edition filter from list_templates.',
    { modelView: { candidates: own.slice(0, 10).map(ownArguments) } },
  )
}

const unavailable = () =>
  new DocumentError('DIRECTORY_UNAVAILABLE', 'Official templates can’t be read now. Retry when available.')

async function readContent(
  { database }: ToolScope,
  { origin: from, id }: Choice,
): Promise<TemplateContent & { limitation?: string }> {
  if (from === 'official') {
    const result = await getOfficialTemplate(database, id)
    if (result.status !== 'available') throw unavailable()
    return result.template
  }
  const template = database.read((connection) => getTemplate(connection, id))
  if (!template) throw new DocumentError('DOCUMENT_NOT_FOUND', 'Template is unavailable.')
  return { ...template, limitation: template.provenance?.limitation }
}
