// Templates: an author's designs for novels, and the novels that are made of them.
import type { Subsystem } from '../runtime/index.ts'
import { registerTemplateHandlers } from './handlers.ts'

export { normalizeTemplateChanges, templateChangesSchema, withIds } from './applications/changes.ts'
export {
  beginApplication,
  findAwaitingPlan,
  findLatestPlan,
  findWishedApplication,
  listTemplateNovels,
  readTemplatePlan,
  saveTemplatePlan,
  type TemplateWish,
} from './applications/plans.ts'
export { findApplication, type TemplateApplication } from './applications/rows.ts'
export { commitTemplateApplicationStep } from './applications/steps.ts'
export {
  inheritTemplateTurns,
  notePlanBasis,
  noteTemplateTurn,
  readPlanBasis,
  rewindTemplateApplications,
} from './applications/turns.ts'
export { createManualTemplateNovel } from './novels/manual-novel.ts'
export { getOfficialTemplate, listOfficialTemplates } from './official.ts'
export { connectTemplatePorts } from './ports.ts'
export { listTemplates } from './store/list-templates.ts'
export {
  copyTemplate,
  createTemplate,
  deleteTemplate,
  getTemplate,
  listDraftedTemplates,
  saveTemplate,
} from './store/templates.ts'

/**
 * What the runtime gets of the templates: one function, which binds their requests when it is
 * called with a way to the database. Loading this module doesn't call it. `connectTemplatePorts`
 * is exported beside it and is not part of this object, so running the subsystem's function alone
 * doesn't connect the ports.
 */
export const templatesSubsystem: Subsystem = { registerTemplateHandlers }
