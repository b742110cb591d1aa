export { CharacterKnowledgeRenderer } from './character-knowledge.tsx'
export { SceneStateRenderer } from './scene-state.tsx'
export { SettlementDraftRenderer, SettlementPreparationRenderer } from './settlement.tsx'
export { StoryEventsRenderer } from './story-events.tsx'
