/*
 * American English texts for the assistant's web reading: results and errors of a page fetch, and
 * the short states a report reader shows for a source.
 */
import type { web as source } from '../zh-CN/web.ts'

/**
 * The fetch states are lower-case fragments without a full stop, while the errors are whole
 * sentences. `pageCount` gives "1 page" for 1 and "4 pages" for 4.
 */
export const web = {
  'ai.assistant.webSource.failed': 'Couldn’t be read',
  'ai.assistant.tool.empty': 'Nothing found.',
  'ai.assistant.tool.webFetch.pageCount': '{count} {count|page|pages}',
  'ai.assistant.tool.webFetch.errorAborted': 'The reading was stopped.',
  'ai.assistant.tool.webFetch.errorTimeout': 'The page took too long to answer.',
  'ai.assistant.tool.webFetch.errorBlocked':
    'This address isn’t on the public web, so the assistant doesn’t read it.',
  'ai.assistant.tool.webFetch.errorUnsupported': 'This is neither a web page nor a text.',
  'ai.assistant.tool.webFetch.errorNetwork': 'The site couldn’t be reached.',
  'reportReader.fetch.queued': 'waiting',
  'reportReader.fetch.fetching': 'reading',
  'reportReader.fetch.retrying': 'trying again',
  'reportReader.fetch.browser': 'opening in a browser',
  'reportReader.fetch.success': 'read',
  'reportReader.fetch.error': 'couldn’t be read',
  'reportReader.fetch.cancelled': 'stopped',
} satisfies Record<keyof typeof source, string>
