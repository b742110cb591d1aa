// What leads authors through the program: tours, and what to know of the assistant’s answers.
export { AiQualityNote } from './quality/ai-quality-note.tsx'
export { getAiQualityTopic } from './quality/topics.ts'
export { useAiQualityAutoStart } from './quality/use-ai-quality-auto-start.ts'
export { TourHelpButton } from './tour/tour-help-button.tsx'
export { useTourStore } from './tour/tour-store.ts'
export { Tours } from './tours.tsx'
