// From an answer to what it has written, and from a message to what it points at.
export { OpenArtifactButton } from './open-artifact-button.tsx'
export { PlannedWriting } from './planned-writing.tsx'
export { artifactRefForTaskReference } from './referenced-artifact.ts'
export { AssistantTurnArtifactLinks } from './turn-artifact-links.tsx'
