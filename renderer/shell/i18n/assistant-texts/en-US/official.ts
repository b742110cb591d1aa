/*
 * Offers the English texts for official reports and templates beside the user's own. The import
 * serves type checking alone and ties the keys to the zh-CN table.
 */
import type { official as source } from '../zh-CN/official.ts'

/**
 * No text here takes a value. Unavailable and empty are kept apart for templates: the first means
 * that reading failed, the second that reading worked and found none. Official templates are
 * described as read-only, which is why copying comes before changing.
 */
export const official = {
  'official.origin': 'From',
  'official.reports.all': 'All reports',
  'official.reports.mine': 'My reports',
  'official.reports.official': 'Official reports',
  'official.reports.one': 'Official report',
  'official.reports.partial': 'Some official reports may be missing.',
  'official.reports.unavailable': 'Unable to read the official reports. Please try again.',
  'official.reports.openFailed': 'Unable to open this official report. Please try again.',
  'official.templates.mine': 'My templates',
  'official.templates.official': 'Official templates',
  'official.templates.signIn': 'Sign in to see the official templates.',
  'official.templates.unavailable': 'Unable to read the official templates. Please try again.',
  'official.templates.empty': 'There are no official templates yet.',
  'official.templates.ofReport': 'Writing template made from this report',
  'official.templates.copy': 'Copy to my templates',
  'official.templates.readOnly': 'To change it, copy it first.',
  'official.templates.copyFailed': 'Unable to copy this template. Please try again.',
} satisfies Record<keyof typeof source, string>
