/*
 * American English texts for the template list: creating, searching, and the three reasons why no
 * templates are shown.
 */
import type { templatePages as source } from '../zh-CN/template-pages.ts'

/**
 * `empty` means no template exists yet, `noMatches` that a search found none, and `failed` that
 * reading itself went wrong.
 */
export const templatePages = {
  'templates.create': 'New template',
  'templates.list.search': 'Search templates',
  'templates.list.empty':
    'No templates yet. A template holds the design of a novel: change a few names and write another one.',
  'templates.list.noMatches': 'No template found.',
  'templates.list.failed': 'The templates could not be read.',
} satisfies Record<keyof typeof source, string>
