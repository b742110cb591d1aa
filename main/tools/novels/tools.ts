/*
 * Gives the model two tools that read the local novels: a paged list, optionally narrowed by
 * title, and the overall totals. Each factory takes the database from its tool scope and reads
 * through a callback; novelTools binds both to the names they are called by.
 */
import { z } from 'zod'
import type { ToolScope } from '../../assistant/index.ts'
import { getGlobalStats, listProjectPage } from '../../novel/index.ts'
import { defineTool, type ToolFactories } from '../catalogue/tool.ts'

const EXCERPT_LENGTH = 300
const PAGE_LENGTH = 10

const listProjects = ({ database }: ToolScope) =>
  defineTool({
    description:
      'Find local novels by optional title query. Returns bounded items with ids, outline excerpts and progress; pass nextOffset as offset to read the next page. To let the author open a novel from your answer, write its title as a Markdown link to its link; never show the link itself.',
    input: z.object({
      query: z.string().trim().min(1).nullish(),
      limit: z.int().min(1).max(30).nullish().describe('Page size, default 10, maximum 30.'),
      offset: z.int().min(0).nullish().describe('Use nextOffset from the previous page; default 0.'),
    }),
    observes: 'project',
    run({ query, limit, offset }) {
      // Null and missing mean the same: without limit and offset the page is 10 items from 0. A
      // query of blanks is trimmed to nothing and fails the schema's min(1).
      const page = { query: query ?? undefined, limit: limit ?? PAGE_LENGTH, offset: offset ?? 0 }
      const { items, nextOffset } = database.read((db) => listProjectPage(db, page))
      // A null nextOffset marks the last page. Descriptions are cut to 300 characters.
      return {
        items: items.map((project) => ({
          id: project.id,
          link: `/projects/${project.id}`,
          title: project.title,
          genre: project.genre,
          status: project.status,
          description: project.description.slice(0, EXCERPT_LENGTH),
          ...project.stats,
        })),
        hasMore: nextOffset !== null,
        nextOffset,
      }
    },
  })

const getWritingOverview = ({ database }: ToolScope) =>
  defineTool({
    description: 'Read the local writing overview and progress totals.',
    input: z.object({}),
    run: () => database.read((db) => getGlobalStats(db)),
  })

export const novelTools: ToolFactories = {
  list_projects: listProjects,
  get_writing_overview: getWritingOverview,
}
