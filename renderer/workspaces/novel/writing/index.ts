export { recallPlace } from './place/chapter-places.ts'
export { WritingDestination } from './writing-destination.tsx'
