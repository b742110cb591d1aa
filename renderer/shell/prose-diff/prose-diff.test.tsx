/*
 * Checks the comparison of two texts, from the computed rows to the component that draws them. The
 * tables at the top flatten rows into strings with minus and plus marks, so that expectations read
 * like marked prose. The later tests render the component, whose rows may come after the first
 * render, and therefore wait until it is no longer busy before they query it.
 */
import { cleanup, fireEvent, render, screen, waitFor } from '@testing-library/react'
import type { ReactElement } from 'react'
import { afterEach, expect, test } from 'vitest'
import { computeProseDiff, proseContextRows, excerptOf } from './compute-prose-diff.ts'
import { ProseDiff } from './prose-diff.tsx'

// Queries search the whole document, so what one test rendered must be gone before the next.
afterEach(cleanup)

/** The rows as one would write them: -struck out- and +new+. */
const shown = (before: string, after: string) =>
  computeProseDiff(before, after).map(({ segments }) =>
    segments
      .map(({ value, added, removed }) => (added ? `+${value}+` : removed ? `-${value}-` : value))
      .join(''),
  )

// A blank line has an empty value, so "--" is one that went and "++" one that came. In the second
// case the old blank stands above Fog and the new one above Wind; both fall into the same stretch
// between shared paragraphs and cancel out, which leaves only the one above Snow. In the case of
// chance letters, 见 is one character between replacements of at least three, so it is struck out
// and written again with them.
test.each([
  ['a scene ends no longer', 'Rain.\n\nWind.', 'Rain.\nWind.', ['Rain.', '--', 'Wind.']],
  [
    'a scene that loses its first paragraph still begins there',
    'Rain.\n\nFog.\nWind.',
    'Rain.\n\nWind.\n\nSnow.',
    ['Rain.', '-Fog.-', 'Wind.', '++', '+Snow.+'],
  ],
  [
    'paragraphs that share letters alone are different ones',
    'She wrote it down and put it into the drawer.\nThe rain stopped.',
    'Nobody waited for the boat on the other side.\nIt was cold.',
    [
      '-She wrote it down and put it into the drawer.-',
      '-The rain stopped.-',
      '+Nobody waited for the boat on the other side.+',
      '+It was cold.+',
    ],
  ],
  ['words change whole', 'The grey boat left.', 'The great boat left.', ['The -grey-+great+ boat left.']],
  [
    'Chinese changes by the character',
    '邮路五年前就停了。',
    '邮路七年前就停了。',
    ['邮路-五-+七+年前就停了。'],
  ],
  ['Thai changes by the word', 'ฉันกินข้าว', 'ฉันกินปลา', ['ฉันกิน-ข้าว-+ปลา+']],
  [
    'letters that stay by chance do not count',
    '石阶上的青苔还湿着，他最后看见一盏灯。',
    '石阶上的青苔还湿着，他忽然听见几声铜哨。',
    ['石阶上的青苔还湿着，他-最后看见一盏灯-+忽然听见几声铜哨+。'],
  ],
  [
    'a paragraph on top moves the others, it does not rewrite them',
    'The boat left at noon.\nNobody waved to it.',
    'It rained all night.\nThe boat left at dawn.\nNobody waved to her.',
    ['+It rained all night.+', 'The boat left at -noon-+dawn+.', 'Nobody waved to -it-+her+.'],
  ],
  ['a first text has nothing to compare with', ' \n', 'Rain.', ['+Rain.+']],
])('%s', (_case, before, after, rows) => {
  expect(shown(before, after)).toEqual(rows)
})

// The last sample has one sentence, so there is nothing to cut and no dots appear.
test.each([
  [
    'Rain fell. The boat left. It was late. Nobody saw five men. They slept.',
    ['five', 'seven'],
    '… Nobody saw -five-+seven+ men.\u00a0…',
  ],
  ['雨下了一夜。船走了。邮路五年前就停了。没人挥手。', ['五', '七'], '… 邮路-五-+七+年前就停了。\u00a0…'],
  ['The boat left at noon.', ['noon', 'dawn'], 'The boat left at -noon-+dawn+.'],
] as const)('of %j the sentence is shown that has changed', (before, [old, now], expected) => {
  // One paragraph on each side is paired without measuring likeness, so there is exactly one row.
  const [row] = computeProseDiff(before, before.replace(old, now))
  const text = excerptOf(row!.segments)
    .map(({ value, added, removed }) => (added ? `+${value}+` : removed ? `-${value}-` : value))
    .join('')
  expect(text).toBe(expected)
})

test('a text of any size is compared in time, if need be paragraph against paragraph', () => {
  // 20,000 characters on each side exceed the limit for a pair, which leaves one removed and one
  // added segment.
  const long = 'a b '.repeat(5000)
  expect(computeProseDiff(long, long.replaceAll('b', 'c'))[0]?.segments).toHaveLength(2)
  // Replacing 1500 paragraphs exceeds the edit limit, and 1500 × 1500 pairs exceed that for
  // likeness, so each row is wholly old or wholly new.
  const many = (word: string) => Array.from({ length: 1500 }, (_, index) => `${word} ${index}`).join('\n')
  expect(computeProseDiff(many('one'), many('two')).every(({ changed }) => changed)).toBe(true)
})

/** A busy machine compares the rest in later slices. */
async function renderCompared(diff: ReactElement) {
  render(diff)
  await waitFor(() => expect(document.querySelector('[aria-busy]')).toBeNull())
}

const paragraphs = Array.from({ length: 20 }, (_, index) => `This is paragraph ${index + 1}.`)
/**
 * Index 10 is the eleventh paragraph; with() copies, so the original stays as the old text.
 */
const polished = paragraphs.with(10, 'This is the changed paragraph.')

test('what stays as it is folds into one line, which opens it', async () => {
  expect([...proseContextRows(computeProseDiff(paragraphs.join('\n'), polished.join('\n')))]).toEqual([
    9, 10, 11,
  ])
  await renderCompared(<ProseDiff before={paragraphs.join('\n')} after={polished.join('\n')} />)
  // Folded paragraphs are rendered too, so those with the hidden attribute must be left out.
  const visible = () => screen.getAllByText(/paragraph/, { selector: 'p:not([hidden])' }).length
  // A fold is known by the single number in its name, whatever the words around it.
  const folds = () =>
    screen.queryAllByRole('button', { name: /^\D*\d+\D*$/ }).map(({ textContent }) => textContent)
  expect(visible()).toBe(3)
  // Rows 0 to 8 make nine, rows 12 to 19 eight.
  expect(folds().map((text) => text.match(/\d+/)?.[0])).toEqual(['9', '8'])
  // Opening one fold opens them all; the button that then leads back has no number.
  fireEvent.click(screen.getAllByRole('button').at(-1)!)
  expect([visible(), folds()]).toEqual([20, []])
})

test('of a text that was written anew the new one is read first', async () => {
  // No word pairs are shared, so nothing is kept. The old text has 411 letters and signs, barely
  // above the 400 that count as rewritten: shortening the paragraphs would change the view.
  const anew = paragraphs.map((_, index) => `Nobody had seen ${index} boats leave the quay.`).join('\n')
  await renderCompared(<ProseDiff before={paragraphs.join('\n')} after={anew} />)
  expect(document.querySelector('del, ins')).toBeNull()
  expect(screen.queryByText('This is paragraph 1.')).toBeNull()
  fireEvent.click(screen.getByRole('button', { expanded: false }))
  expect(screen.getByText('This is paragraph 1.')).toBeTruthy()
})

test.each([
  ['a first text', '', paragraphs.join('\n'), true],
  ['a whole view', paragraphs.join('\n'), polished.join('\n'), false],
])('%s has nothing to press', async (_case, before, after, contextOnly) => {
  await renderCompared(<ProseDiff before={before} after={after} contextOnly={contextOnly} />)
  expect(screen.queryByRole('button')).toBeNull()
  expect(document.querySelectorAll('p:not([hidden])')).toHaveLength(20)
  // All twenty rows count as added here, yet a first text is drawn without marks.
  if (before === '') expect(document.querySelector('ins')).toBeNull()
})
