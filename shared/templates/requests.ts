import type { ProjectGenre, ProjectLanguage } from '../novel/index.ts'
import type { TemplateContent } from './content.ts'
import type { TemplateFaultCode, TemplateFaultValues } from './faults.ts'
import type {
  OfficialTemplateList,
  OfficialTemplateResult,
  TemplateDetail,
  TemplatePlan,
  TemplateSaveResult,
  TemplateSummary,
} from './records.ts'
import type { TemplateSkill } from './schema.ts'

export interface CreateTemplateNovelInput {
  /** Made by the page: sent again, it is the same novel. */
  intentId: string
  templateId: string
  /** Of the template that the author has before their eyes. */
  expectedContentHash: string
  title: string
  genre: ProjectGenre
  language: ProjectLanguage
  parameterValues: Record<string, string>
  choices: Record<string, boolean>
}

export interface TemplatePlanDecision {
  applicationId: string
  sessionId: string
  /** Both of the plan that the author has read. */
  revision: number
  hash: string
  decision: 'confirm' | 'cancel'
}

type OfficialLocale = 'zh-CN' | 'en-US'

export interface TemplateRequests {
  /** The one changed last comes first. The cursor is the id of the last one known. */
  templateList: {
    input: { cursor?: string; limit?: number; query?: string }
    result: { items: TemplateSummary[]; nextCursor: string | null }
  }
  templateGet: { input: { id: string }; result: TemplateDetail | null }
  templateCreate: { input: TemplateContent & { intentId: string }; result: TemplateDetail }
  templateSave: {
    input: TemplateContent & { id: string; expectedContentHash: string }
    result: TemplateSaveResult
  }
  templateCopy: { input: { id: string; intentId: string; title: string }; result: TemplateDetail }
  templateDelete: { input: { id: string }; result: void }
  /** Whether a novel could take on these now; what else may stand in its way, the page finds out by itself. */
  templateSkillsCheck: {
    input: { skills: TemplateSkill[] }
    result: { code: TemplateFaultCode; values: TemplateFaultValues }[]
  }
  templateCreateNovel: { input: CreateTemplateNovelInput; result: { projectId: string } }
  /** As it is now, or as it was with that hash. */
  templatePlanGet: {
    input: { applicationId: string; sessionId: string; hash?: string }
    result: TemplatePlan | null
  }
  templatePlanDecide: { input: TemplatePlanDecision; result: TemplatePlan }
  officialTemplateList: {
    input: { locale: OfficialLocale; cursor?: string; query?: string }
    result: OfficialTemplateList
  }
  officialTemplateGet: { input: { id: string }; result: OfficialTemplateResult }
  officialTemplateCopy: {
    input: { id: string; intentId: string }
    result: TemplateDetail
  }
}
