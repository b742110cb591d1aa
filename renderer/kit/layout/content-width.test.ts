/*
 * Runs accepted and refused widths through the check, and pairs each width with its answer so that
 * a failed comparison shows which one it was.
 */
import { expect, test } from 'vitest'
import { supportsInternalContentWidthAlignment } from './content-width.ts'

test.each([
  [
    true,
    [undefined, 720, '0', '720px', ' 45REM ', '-1.5em', '.5em', 'calc(100vw - 20px)', 'CLAMP(1px, 2em, 3px)'],
  ],
  [false, ['50%', 'min(50%, 20px)', 'auto', 'fit-content', '720px solid', '720', '1.px', '']],
])('answers %s', (answer, widths) => {
  for (const width of widths)
    expect([width, supportsInternalContentWidthAlignment(width)]).toEqual([width, answer])
})
