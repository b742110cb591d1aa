/*
 * Words the feature tour, the short advice on getting better writing from the assistant, and the
 * writing pet.
 */
import type { guide as source } from '../zh-CN/guide.ts'

/**
 * The number in “Five steps” is plain text, so it has to be changed by hand when the tour grows or
 * shrinks. The quality description names its subjects in the order of the aiQuality entries, rules
 * first and foreshadowing last. Keywords are single words parted by spaces, including some that
 * the title lacks, such as tutorial.
 */
export const guide = {
  'tour.help.aria': 'Show me around this page',
  'tour.settings.title': 'Feature tour',
  'tour.settings.desc': 'Five steps, from the shelf to the settings.',
  'tour.settings.action': 'Start',
  'tour.settings.keywords': 'tour guide help tutorial introduction',
  'tour.aiQuality.title': 'How the assistant writes better',
  'tour.aiQuality.settings.desc': 'Rules, skills, assets, outline and foreshadowing, a sentence on each.',
  'tour.aiQuality.settings.action': 'Open',
  'aiQuality.rules':
    'The assistant keeps to them in every sentence: person, point of view, what must never be said.',
  'aiQuality.skills': 'Write down a way of writing once, and never explain it again.',
  'aiQuality.assets': 'Before it writes of somebody, the assistant reads their core setting.',
  'aiQuality.outline':
    'The assistant reads the outline before it writes a chapter, and knows where the story is going.',
  'aiQuality.foreshadow': 'What readers are waiting for comes back to the assistant when it is time.',
  'pets.title': 'Writing pet',
  'pets.keywords': 'pet companion cat dog rabbit break',
} satisfies Record<keyof typeof source, string>
