export {
  applyEdits,
  applyPitchBriefSessionDeletion,
  consumeIntoProject,
  getBrief,
  isPitchBriefConsumed,
  listSessionIdsCarryingUnconsumedPitchBrief,
  type PitchBrief,
  type PitchSection,
  type PitchSections,
  pitchUpdate,
  purgePitchBriefsForProject,
  readPitchBriefsBySessions,
  sectionsOf,
  viewPitchBrief,
} from './briefs.ts'
export {
  type ActiveAgentCommand,
  beginAgentCommand,
  completeCreateNovelCommand,
  consumeCreationHandoffProjectId,
  getActiveAgentCommand,
  setActiveCommandProject,
} from './commands.ts'
