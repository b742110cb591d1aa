/*
 * Supplies the American English wording for how the assistant's work on story records is shown:
 * the steps it takes, what waits for review or decision, and the recorded promises, states,
 * beliefs and events. Code asks for a text by its dotted key and fills the placeholders in braces.
 * The import is type-only, so it lends its keys to the check below and loads no Chinese text at
 * run time.
 */
import type { story as source } from '../zh-CN/story.ts'

/**
 * A placeholder with bars picks a word form by number: for `reviewsPending`, 1 gives "1 other
 * chapter still waits for its review" and 3 gives "3 other chapters still wait for their review".
 * In `fromEarlier` the number of beliefs arrives as {claims}, so that name must stay although the
 * sentence says beliefs.
 */
export const story = {
  'ai.assistant.story.scene': 'How {title} begins',
  'ai.assistant.story.knows': 'What {title} knows',
  'ai.assistant.story.checked': 'Prose of {title}, checked',
  'ai.assistant.story.reviewScheduled': 'Next, this chapter is compared with all that came before.',
  'ai.assistant.story.reviewsPending':
    '{count} {count|other chapter|other chapters} still {count|waits|wait} for {count|its|their} review',
  'ai.assistant.story.openFindings': '{count} {count|consistency issue|consistency issues} in other chapters',
  'ai.assistant.story.review': 'Look through the story record of {title}',
  'ai.assistant.story.toReview': '{count} to review',
  'ai.assistant.story.fromEarlier': 'From earlier chapters: promises {promises}, beliefs {claims}',
  'ai.assistant.story.promisesOpened': 'Promises',
  'ai.assistant.story.draft': 'Draft the story record update',
  'ai.assistant.story.undecided': '{count} to decide',
  'ai.assistant.story.nothing': 'Nothing is recorded yet.',
  'ai.assistant.story.more': 'and {count} more',
  'ai.assistant.story.promises': 'Promises due',
  'ai.assistant.story.due': 'by chapter {order}',
  'ai.assistant.story.states': 'States',
  'ai.assistant.story.beliefs': 'Beliefs',
  'ai.assistant.story.events': 'Events',
  'ai.assistant.story.awareness': 'Who knows',
  'ai.assistant.story.plotlines': 'Plotlines',
  'ai.assistant.story.aware': 'aware',
  'ai.assistant.story.unaware': 'unaware',
} satisfies Record<keyof typeof source, string>
