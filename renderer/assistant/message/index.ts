// What an author's message is made of, in the field as in the conversation.
export * from './parts.ts'
export * from './queries.ts'
export { readSegments } from './read-segments.ts'
export { AssistantImageGallery } from './image-gallery.tsx'
export { MessageParts } from './message-parts.tsx'
export { ReferenceChip, referenceIcon } from './reference-chip.tsx'
export { latestWritten } from './reference-preview.tsx'
export { useReferenceCard } from './use-reference-card.tsx'
