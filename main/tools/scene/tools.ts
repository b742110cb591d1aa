import { withNovel } from '../catalogue/with-novel.ts'
import { findStoryEvents } from './find-story-events.ts'
import { listCharacterKnowledge } from './list-character-knowledge.ts'
import { readSceneState } from './read-scene-state.ts'

/** What the story has established when a chapter begins. */
export const sceneTools = withNovel({
  read_scene_state: readSceneState,
  find_story_events: findStoryEvents,
  list_character_knowledge: listCharacterKnowledge,
})
