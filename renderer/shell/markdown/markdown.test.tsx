/*
 * Draws Markdown into a test page and compares the resulting HTML, focus and text. Package readmes
 * serve as long samples: each is drawn whole and again in growing pieces, and both must give the
 * same HTML. Small fixed texts cover emphasis, dropped HTML, links, pictures, footnotes, list
 * numbers and labels. Internal addresses are checked on plain strings, with nothing drawn.
 */
import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'
import { displayAssistantText } from './internal-addresses.ts'
import { GrowingMarkdown, InlineMarkdown, Markdown } from './markdown.tsx'

afterEach(cleanup)

/** Without the line ends between two elements, which nobody sees. */
const html = (element: Element) => element.innerHTML.replaceAll(/(^|>)\n+(?=<|$)/g, '$1')

/** Real texts with everything that Markdown has. */
function readmes(): { name: string; text: string }[] {
  const packages = join(import.meta.dirname, '../../../node_modules')
  return readdirSync(packages, { withFileTypes: true })
    .flatMap((entry) => {
      // An empty array adds nothing to the flattened list, so plain files and folders without a
      // readme of their own drop out.
      if (!entry.isDirectory() || entry.name.startsWith('.')) return []
      const file = readdirSync(join(packages, entry.name)).find((name) => /^readme\.md$/i.test(name))
      return file ? { name: entry.name, text: readFileSync(join(packages, entry.name, file), 'utf8') } : []
    })
    .filter(({ text }) => text.length < 3000)
}

/** The same cuts in every run. */
function cutsOf(text: string, count: number): number[] {
  // The length is the seed, so a failing readme fails again at the same places. For 1000
  // characters the first number is 48,271,000 / 2,147,483,647, about 0.0225, which cuts at 22.
  // Sorting makes the text grow; a shorter one would make the blocks be cut afresh.
  let seed = text.length
  const next = () => (seed = (seed * 48_271) % 2_147_483_647) / 2_147_483_647
  return Array.from({ length: count }, () => Math.floor(next() * text.length)).sort((a, b) => a - b)
}

test('an answer that came in pieces looks like the whole text', () => {
  const differing: string[] = []
  for (const { name, text } of readmes()) {
    const whole = render(<Markdown content={text} />)
    const { container, rerender } = render(<GrowingMarkdown content="" isFinal={false} />)
    for (const end of cutsOf(text, 6))
      rerender(<GrowingMarkdown content={text.slice(0, end)} isFinal={false} />)
    rerender(<GrowingMarkdown content={text} isFinal />)
    // Compared before the cleanup, which empties both containers. Names are gathered so that one
    // failure lists them all.
    if (html(container) !== html(whole.container)) differing.push(name)
    cleanup()
  }
  expect(differing).toEqual([])
})

// The first case needs the CJK plugin, since a letter right after the closing quote and stars
// would otherwise keep them from ending the bold text. The linked picture becomes a span, as links
// can't nest.
test.each([
  ['**“停了。”**她说', '<strong>“停了。”</strong>她说'],
  ['a <b onclick="x">b</b>', 'a b'],
  ['[a](javascript:alert)', '<span>a</span>'],
  [
    '![Map](https://a.example/map.png)',
    '<a href="https://a.example/map.png" target="_blank" rel="noreferrer">Map</a>',
  ],
  [
    '[![Map](https://a.example/map.png)](https://a.example)',
    '<a href="https://a.example" target="_blank" rel="noreferrer"><span>Map</span></a>',
  ],
])('%s', (content, expected) => {
  const { container } = render(<Markdown content={content} />)
  expect(html(container).replaceAll(/ (class|style)="[^"]*"/g, '')).toBe(`<p>${expected}</p>`)
})

test('a footnote is found in its own text, and leads back', () => {
  // Both texts have the same footnote, so only the prefixes keep their ids apart. The space in
  // them comes back as %20 in a link's hash, which has to be decoded before the lookup.
  const content = 'Rain.[^1]\n\n[^1]: It fell all night.'
  render(
    <>
      <Markdown content={content} idPrefix="one " />
      <Markdown content={content} idPrefix="other " />
    </>,
  )
  const [, list] = screen.getAllByRole('list')
  const scrollIntoView = vi.fn()
  Element.prototype.scrollIntoView = scrollIntoView
  fireEvent.click(screen.getAllByRole('link', { name: '1' })[1]!)
  expect(list?.contains(document.activeElement)).toBe(true)
  fireEvent.click(screen.getAllByRole('link', { name: '回到正文' })[1]!)
  expect(document.activeElement?.textContent).toBe('1')
  expect(scrollIntoView).toHaveBeenCalledTimes(2)
})

test('the numbers of a list have room for the last of them', () => {
  // Three items from 98 end at 100, which has three digits, one more than the minimum of two.
  render(<Markdown content={'98. a\n99. b\n100. c'} />)
  expect(screen.getByRole('list').style.paddingInlineStart).toBe('calc(3ch + 1em)')
})

test('as a label, a text is one line of words', () => {
  const { container } = render(<InlineMarkdown content={'# A\n\n- b\n- **c**'} />)
  expect(container.querySelector('p, h1, ul, li, div')).toBeNull()
  expect(container.textContent?.replaceAll(/\s+/g, '')).toBe('Abc')
})

test.each([
  ['See app://projects/p/chapters/c/body.md.', 'See [it].'],
  ['放在 draft://s/1，请看。', '放在 [it]，请看。'],
  ['Read [chapter 2](app://projects/p/chapters/c/body.md) anew.', 'Read chapter 2 anew.'],
  ['/projects/0a1b-2c is open', '[it] is open'],
  ['[Tides](/projects/0a1b-2c)', '[Tides](/projects/0a1b-2c)'],
  ['https://example.org/projects/12', 'https://example.org/projects/12'],
])('addresses that only the program understands are not shown: %s', (text, shown) => {
  expect(displayAssistantText(text, '[it]')).toBe(shown)
})
