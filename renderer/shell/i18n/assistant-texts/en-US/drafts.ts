/*
 * Holds the English texts for work left unfinished, be it story record updates, drafts or research
 * notes, with keys matched to the zh-CN table.
 */
import type { drafts as source } from '../zh-CN/drafts.ts'

/**
 * The request, finish and finishBook texts are worded as orders to the assistant, not as labels,
 * so a change there alters what is asked for. With the title “Dawn”, finish reads “Read the
 * unfinished draft “Dawn” and finish it.”
 */
export const drafts = {
  'ai.assistant.drafts.title': 'Story record updates left unfinished',
  'ai.assistant.drafts.loadFailed': 'The unfinished updates could not be read.',
  'ai.assistant.drafts.open': 'The story record of {title} is not up to date yet',
  'ai.assistant.drafts.askContinue': 'Continue',
  'ai.assistant.drafts.request': 'Finish updating the story record of this chapter.',
  'ai.assistant.drafts.discard': 'Discard',
  'ai.assistant.drafts.confirmDiscard': 'Discard for good',
  'ai.assistant.drafts.discardFailed': 'It was not discarded. Try again.',
  'ai.assistant.drafts.showMore': '{count} more',
  'ai.assistant.drafts.showFewer': 'Show fewer',
  'ai.assistant.drafts.leftTitle': 'Left unfinished earlier',
  'ai.assistant.drafts.left': 'Left unfinished: {title}',
  'ai.assistant.drafts.leftNotes': 'Research notes on {title}',
  'ai.assistant.drafts.finish': 'Read the unfinished draft “{title}” and finish it.',
  'ai.assistant.drafts.finishBook': 'Read your research notes on “{title}” and go on with the book.',
} satisfies Record<keyof typeof source, string>
