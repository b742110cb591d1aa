/*
 * Renders short template texts through TemplateMarkdown and looks for an expected piece of HTML in
 * each result. Variable chips are first reduced to their label in brackets and styling is
 * stripped, so the cases rest on structure alone.
 */
import { cleanup, render } from '@testing-library/react'
import { afterEach, expect, test } from 'vitest'
import { tinted } from './filled-text.tsx'
import { TemplateMarkdown } from './template-markdown.tsx'

afterEach(cleanup)

/**
 * The underscores matter: sent through Markdown raw, this key would be read as strong text.
 */
const parameters = [{ key: '__hero__', label: 'Hero', description: '', defaultValue: 'Wren' }]
const choices = [
  {
    id: 'romance',
    kind: 'omittable' as const,
    label: 'Romance',
    purpose: '',
    question: '',
    targetIds: [],
    dependsOn: [],
  },
]

test.each([
  ['a name with signs of Markdown', '**{{__hero__}}** begins.', '<strong>[Hero]</strong> begins.'],
  ['code', '`{{ __hero__ }}`', '<code>[Hero]</code>'],
  ['a choice around a list', '{% if romance %}\n- Fen\n{% endif %}', '<ul>\n<li>Fen'],
  ['a link', '[a page](https://x.test)', '<p>a page</p>'],
  ['a filled-in word', `# ${tinted('Lin')}`, '<h1><span>Lin</span></h1>'],
  ['what is no template', 'Half {{open', 'Half {{open'],
])('%s', (_what, content, expected) => {
  const { container } = render(
    <TemplateMarkdown content={content} parameters={parameters} choices={choices} />,
  )
  // The match runs past the icon to its closing tag and keeps the word behind it.
  const html = container.innerHTML
    .replace(/<span data-variable="__hero__".*?<\/svg>(\w+)<\/span>/g, '[$1]')
    .replace(/ (?:class|style)="[^"]*"/g, '')
  expect(html).toContain(expected)
})
