import { stringify } from 'yaml'
import { z } from 'zod'
import type { TemplateSummary } from '../../../shared/templates/index.ts'
import { DocumentError } from '../../assistant/calls/index.ts'
import type { ToolScope } from '../../assistant/index.ts'
import { readRunTurnContext } from '../../assistant/record/index.ts'
import type { Connection } from '../../runtime/index.ts'
import { getTemplate, listTemplates } from '../../templates/index.ts'
import { defineTool } from '../../tools/index.ts'

const name = z.string().min(1).max(300)
const filter = z.strictObject({ createdAt: z.int().min(0).optional() }).optional()

const readArgumentsOf = ({ title, createdAt }: TemplateSummary) => ({ name: title, filter: { createdAt } })

export const listTemplatesTool = ({ database }: ToolScope) =>
  defineTool({
    description:
      "Find the author's templates for novels by words in them. Metadata only, the one changed last first; page with nextOffset. Pass item.read to read_template.",
    input: z.strictObject({
      query: z.string().max(300).optional(),
      offset: z.int().min(0).default(0),
      limit: z.int().min(1).max(30).default(20),
    }),
    run({ query, offset, limit }) {
      const found = database.read((connection) => listTemplates(connection, { query, limit: 100 })).items
      const end = offset + limit
      return {
        items: found.slice(offset, end).map((template) => ({
          title: template.title,
          summary: template.summary,
          useCases: template.useCases,
          sections: template.sectionCount,
          read: readArgumentsOf(template),
        })),
        nextOffset: end < found.length ? end : null,
        hasMore: end < found.length,
      }
    },
  })

export const readTemplate = (scope: ToolScope) =>
  defineTool({
    description:
      'Read a template by exact title after approval: its methods, and what a novel gets from it. Text uses offset/limit; nextOffset continues. Read permission does not grant editing.',
    input: z.strictObject({
      name,
      filter,
      offset: z.int().min(0).default(0),
      limit: z.int().min(1).max(20_000).default(6000),
    }),
    target(given) {
      const { id, title } = scope.database.read((connection) => chooseTemplate(connection, given))
      const references = scope.runId
        ? scope.database.read((connection) => readRunTurnContext(connection, scope.runId!)?.references)
        : []
      const isPointedAt = references?.some((one) => one.type === 'template' && one.templateId === id)
      const path = `app://research-library/local/templates/${id}`
      return { path, title: title.slice(0, 300), ...(isPointedAt && { asks: 'never' }) }
    },
    run({ offset, limit, ...given }) {
      const template = scope.database.read((connection) =>
        getTemplate(connection, chooseTemplate(connection, given).id),
      )!
      const { title, sections, structure, provenance } = template
      const text = stringify({ title, sections, structure })
      const start = Math.min(offset, text.length)
      const end = Math.min(text.length, start + limit)
      return {
        status: 'available',
        name: title,
        content: text.slice(start, end),
        offset: start,
        end,
        totalChars: text.length,
        nextOffset: end < text.length ? end : null,
        hasMore: end < text.length,
        limitation: provenance?.limitation,
      }
    },
  })

function chooseTemplate(
  connection: Connection,
  given: { name: string; filter?: { createdAt?: number } },
): TemplateSummary {
  const { items } = listTemplates(connection, { query: given.name, limit: 100 })
  const called = items.filter(({ title }) => title === given.name)
  const createdAt = given.filter?.createdAt
  const matching = called.filter((one) => createdAt === undefined || one.createdAt === createdAt)
  if (matching.length === 1) return matching[0]!
  throw new DocumentError(
    'CHOOSE_TEMPLATE',
    'Choose one exact title and edition filter from list_templates.',
    {
      modelView: { candidates: called.slice(0, 10).map(readArgumentsOf) },
    },
  )
}
