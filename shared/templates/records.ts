import type { ProjectLanguage } from '../novel/index.ts'
import type { Language } from '../text/index.ts'
import type { TemplateContent } from './content.ts'
import type { TemplateProductCount } from './products.ts'
import type { ResolvedTemplate } from './resolve.ts'
import type { TemplateParameter } from './schema.ts'

/** Of which report on a book a template was made. */
export interface TemplateProvenance {
  reportRevisionId: string
  bookTitle: string
  bookAuthor: string
  /** How much of the book the report has read. */
  limitation: string
}

/** What a copy was made of. */
export interface TemplateDerivation {
  kind: 'personal' | 'official'
  id: string
}

/** A template as lists show it. */
export interface TemplateSummary {
  id: string
  /** May name variables, which `parameters` calls by their labels. */
  title: string
  summary: string
  useCases: string[]
  parameters: TemplateParameter[]
  products: TemplateProductCount[]
  sectionCount: number
  /** Absent for one that was made of no report. */
  provenance?: TemplateProvenance
  createdAt: number
  updatedAt: number
}

export interface TemplateDetail extends TemplateContent {
  id: string
  schemaVersion: 1
  /** Says which content this is; whoever saves names the one that editing began with. */
  contentHash: string
  provenance: TemplateProvenance | null
  derivedFrom: TemplateDerivation | null
  createdAt: number
  updatedAt: number
}

export type TemplateSaveResult =
  | { status: 'saved'; template: TemplateDetail }
  /** Somebody else has saved it meanwhile. */
  | { status: 'conflict'; currentContentHash: string }
  /** It was deleted. */
  | { status: 'unavailable' }

export const TEMPLATE_PLAN_STATUSES = ['ready_for_review', 'cancelled', 'completed'] as const

/** The novel that a template would become, whole. */
export interface TemplatePlanContent extends ResolvedTemplate {
  title: string
  genre: string
  language: ProjectLanguage
  parameterValues: Record<string, string>
  choices: Record<string, boolean>
  parameterLabels: Record<string, string>
  choiceLabels: Record<string, string>
  /** What the assistant has changed of the template, a sentence each. */
  changes: string[]
}

/** A plan that was put before its author. Only their yes to exactly this revision makes the novel. */
export interface TemplatePlan extends TemplatePlanContent {
  applicationId: string
  sessionId: string
  templateId: string
  revision: number
  hash: string
  status: (typeof TEMPLATE_PLAN_STATUSES)[number]
  /** The novel, once there is one. */
  projectId: string | null
}

export interface OfficialTemplateSummary {
  id: string
  title: string
  description: string
  sourceDisplay: string
  language: Language
  contentHash: string
  sectionCount: number
}

export interface OfficialTemplateDetail
  extends OfficialTemplateSummary, Pick<TemplateContent, 'sections' | 'structure'> {}

type CatalogueFailure =
  | { status: 'unavailable' }
  | { status: 'error'; code: 'invalid_response' | 'service_error' }

export type OfficialTemplateList =
  | { status: 'available'; items: OfficialTemplateSummary[]; nextCursor: string | null }
  | { status: 'empty' }
  | CatalogueFailure

export type OfficialTemplateResult =
  | { status: 'available'; template: OfficialTemplateDetail }
  | CatalogueFailure
