export {
  applyEdits,
  applyPitchBriefSessionDeletion,
  consumeIntoProject,
  getBrief,
  isPitchBriefConsumed,
  listSessionIdsCarryingUnconsumedPitchBrief,
  type PitchSections,
  pitchUpdate,
  purgePitchBriefsForProject,
  sectionsOf,
  viewPitchBrief,
} from './briefs.ts'
export {
  beginAgentCommand,
  completeCreateNovelCommand,
  CREATE_NOVEL,
  findMadeProjectId,
  findNovelSetUpBy,
  novelOfSession,
  returnToNovel,
  getActiveAgentCommand,
  setActiveCommandProject,
} from './commands.ts'
