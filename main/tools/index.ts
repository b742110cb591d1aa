// The assistant's tools: which there are, and how a call of one is run.

import { executionSupervisor } from '../assistant/calls/index.ts'
import { connectAssistantPorts } from '../assistant/index.ts'
import type { Subsystem } from '../runtime/index.ts'
import { createAssistantTools, registerTools } from './catalogue/registry.ts'
import './documents/earlier/drafts.ts'
import { leftTexts } from './documents/earlier/left-texts.ts'
import { registerDocuments } from './documents/families.ts'
import { answerPlans } from './plans/requests.ts'
import { answerReviews } from './reviews/requests.ts'
import { answerSkillAuthors } from './skills/requests.ts'
import { answerDrafts } from './story/settlement/requests.ts'

export { registerTools } from './catalogue/registry.ts'
export { defineTool, type ToolExecutionContext, type ToolFactories } from './catalogue/tool.ts'
export { withNovel } from './catalogue/with-novel.ts'
export { registerLeftTexts } from './documents/earlier/left-texts.ts'
export { registerDocuments } from './documents/families.ts'
export type { DocumentFamily } from './documents/family.ts'
export { sameInAll } from './documents/formats.ts'
export { matchesLocator } from './documents/locators.ts'
export { documentPath, parseDocumentPath } from './documents/paths.ts'
export { readDocumentWindow } from './documents/window.ts'
export { createAssistantTools } from './catalogue/registry.ts'
export { findPlannedChapter } from './plans/names.ts'
export { proseAuthorizationHash } from './plans/revision.ts'
export { connectToolPorts } from './ports.ts'
export {
  readProposedProse,
  readStandingProse,
  replaceStandingProse,
  type StandingProse,
} from './documents/standing-prose.ts'
export { AnchorText, findPassage } from './documents/edits/anchors.ts'

// This module imports the assistant, so it hands over the maker of tools through a port instead of
// being imported by it in turn.
connectAssistantPorts({ createAssistantTools })
// What is registered is a function, not the documents: the import of the kinds runs only when that
// function is called, and not while this module loads.
registerDocuments(async () => (await import('./documents/kinds/index.ts')).novelDocuments)
// leftTexts is already imported above, so nothing is loaded here; the function is async only to
// have the form that registerDocuments takes elsewhere.
registerDocuments(async () => [leftTexts('earlier-draft'), leftTexts('research-notes')])
// Both families come from one module and are therefore registered together, after a single import.
registerDocuments(async () => {
  const { skillTexts, skillReferences } = await import('./skills/skill-documents.ts')
  return [skillTexts, skillReferences]
})
registerDocuments(async () => {
  const { templateTexts, templatePlanText } = await import('./templates/template-documents.ts')
  return [templateTexts, templatePlanText]
})
// From here on each line registers the tools of one module, again behind an import that waits for
// the call. A new module of tools needs its own registration, since nothing here searches the
// folders.
registerTools(async () => (await import('./guide/tools.ts')).guideTools)
// Unlike its neighbours this module offers a function, not a finished table, so it has to be
// called after the import.
registerTools(async () => (await import('./documents/tools.ts')).loadDocumentTools())
registerTools(async () => (await import('./files/tools.ts')).fileTools)
registerTools(async () => (await import('./plans/tools.ts')).planTools)
registerTools(async () => (await import('./plans/helpers-tools.ts')).helpersChapterTools)
registerTools(async () => (await import('./questions/tools.ts')).questionTools)
registerTools(async () => (await import('./novels/tools.ts')).novelTools)
registerTools(async () => (await import('./scene/tools.ts')).sceneTools)
registerTools(async () => (await import('./results/tools.ts')).resultTools)
registerTools(async () => (await import('./story/tools.ts')).storyTools)
registerTools(async () => (await import('./world/tools.ts')).worldTools)
registerTools(async () => (await import('./skills/tools.ts')).skillTools)
registerTools(async () => (await import('./templates/tools.ts')).templateTools)

/**
 * The registrations above happen on import, so they are in place before either of these methods
 * can be called.
 */
export const toolsSubsystem: Subsystem = {
  // getDatabase is passed on without being called, so this method itself needs no open database;
  // the handlers for skills get none.
  registerAiAssistantHandlers(getDatabase) {
    answerReviews(getDatabase)
    answerPlans(getDatabase)
    answerDrafts(getDatabase)
    answerSkillAuthors()
  },
  async drainToolExecutions(timeoutMs) {
    // The time limit is handed to the supervisor unchanged, and this method returns when the
    // supervisor does. If drainAll fails, the caller gets that error.
    await executionSupervisor.drainAll(timeoutMs)
  },
}
