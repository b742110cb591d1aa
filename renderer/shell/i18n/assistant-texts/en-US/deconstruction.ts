/*
 * Gives the English wording for taking a book apart: advice shown beforehand, and names for the
 * steps that write a research report or a writing template. The two groups have different prefixes
 * but are checked as one table against the zh-CN keys.
 */
import type { deconstruction as source } from '../zh-CN/deconstruction.ts'

/**
 * None of these texts has a placeholder, so they can be shown without values. Draft and finish are
 * separate steps for a report, as begin and save are for a template; their wording should keep
 * that difference visible.
 */
export const deconstruction = {
  'deconstruction.tips.title': 'Before a book is taken apart',
  'deconstruction.tips.materialsLabel': 'What to bring',
  'deconstruction.tips.localRecommendation': 'The whole book as a file is best.',
  'deconstruction.tips.materials': 'Of a part, the report can only speak of that part.',
  'deconstruction.tips.focusLabel': 'What to look for',
  'deconstruction.tips.focus':
    'Say what you want to learn: how it begins, say, or how its people come alive.',
  'deconstruction.tips.webNotice':
    'Books on web pages are often incomplete. The report says how much was read.',
  'ai.assistant.deconstruction.saveDraft': 'Draft the research report',
  'ai.assistant.deconstruction.publish': 'Finish the research report',
  'ai.assistant.deconstruction.review': 'Look through the research report',
  'ai.assistant.deconstruction.templateBegin': 'Begin a writing template',
  'ai.assistant.deconstruction.templateEdit': 'Change the writing template',
  'ai.assistant.deconstruction.templatePublish': 'Save the writing template',
  'ai.assistant.deconstruction.mechanismSave': 'Write down a method in the template',
  'ai.assistant.deconstruction.componentSave': 'Add to the template',
  'ai.assistant.deconstruction.componentRemove': 'Take out of the template',
  'ai.assistant.deconstruction.componentRead': 'Look through the template',
} satisfies Record<keyof typeof source, string>
