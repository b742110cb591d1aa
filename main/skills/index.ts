// Skills: what an author, the program or the marketplace has written down for the assistant, and which novels follow it.
import type { Subsystem } from '../runtime/index.ts'
import { registerAgentSkillHandlers } from './handlers.ts'
import { registerMarketplaceHandlers } from './marketplace/handlers.ts'
import { startMarketplaceUpdateCheckerWiring } from './marketplace/update-checker.ts'
import { hasShippedSkills, seedBundledAgentSkills } from './shipped/seed-skills.ts'

export {
  activateSkillForProject,
  checkSkillActivation,
  countProjectsBoundToSkill,
  deactivateSkillForProject,
  evaluateNewDescription,
  listBindableStylePresets,
  listBoundSkillRowIds,
  listNovelsWithSkill,
  listSkillBindings,
} from './bindings/bindings.ts'
export { candidateLineChars, evaluateSkillL1Budget, type SkillBudget } from './bindings/budget.ts'
export { listSessionCommands, skillAgentsOf } from './bindings/session-skills.ts'
export { findSkillOfRef } from './bindings/skill-ref.ts'
export { resolveTurnSkills, type TurnSkills } from './bindings/turn-skills.ts'
export { projectUserSkillContent } from './copies/arriving-copy.ts'
export { joinSkillReferences } from './copies/join-references.ts'
export { getUserSkillSyncStatus } from './copies/sync-status.ts'
export { findNameOfCopy, recordUserSkillContent, seedUserSkillContentPage } from './copies/record-copy.ts'
export {
  type CommandSkill,
  getAgentSkillById,
  listAgentSkills,
  resolveSkillRowIdForAgent,
} from './store/read-skills.ts'
export {
  checkSkillReferences,
  getSkillReference,
  listReferenceNames,
  listSkillReferences,
} from './store/references.ts'
export { connectSkillPorts } from './ports.ts'
export { evaluateSkillCapacity } from './store/checks.ts'
export { createAgentSkill, deleteAgentSkill, updateAgentSkill } from './writes/author-skills.ts'

/**
 * The hooks through which the runtime starts skills: handlers for the pages, handlers for the
 * marketplace, the update checker, and the seeding of what ships with the program. Code outside
 * this directory should come through here or the exports above. A new group of handlers has to be
 * registered by a function listed here, or its requests go unanswered.
 */
export const skillsSubsystem: Subsystem = {
  registerAgentSkillHandlers,
  registerMarketplaceHandlers,
  startMarketplaceUpdateCheckerWiring,
  hasShippedSkills,
  // Wrapped so that only the connection gets through. Anything more that a caller passes is
  // dropped, and further parameters of the seeding function keep their defaults.
  seedBundledAgentSkills: (connection) => seedBundledAgentSkills(connection),
}
