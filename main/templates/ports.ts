import type { OfficialTemplateResult, OfficialTemplateSummary } from '../../shared/templates/index.ts'
import { type Connection, definePorts, type LocalDatabase } from '../runtime/index.ts'

interface TemplatePorts {
  /** In the write that makes a novel of a plan: from now on the plan's conversation works on that novel. */
  handOverNovel(connection: Connection, sessionId: string, projectId: string): void
  /** A page of the templates that the program's maker has published. */
  readOfficialTemplates(
    database: LocalDatabase,
    page: { locale: string; cursor?: string },
  ): Promise<{ templates: OfficialTemplateSummary[]; nextCursor: string | null }>
  readOfficialTemplate(database: LocalDatabase, id: string): Promise<OfficialTemplateResult>
}

export const { ports: templatePorts, connect: connectTemplatePorts } = definePorts<TemplatePorts>({
  handOverNovel: () => {},
  readOfficialTemplates: async () => {
    throw new Error('There is no directory of official templates.')
  },
  readOfficialTemplate: async () => ({ status: 'unavailable' }),
})
