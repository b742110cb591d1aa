/*
 * Checks that bullets, numbering and blank lines go, while figures that open a line stay whole.
 */
import { expect, test } from 'vitest'
import { listOutlineLines } from './chapter-notes.tsx'

test('an outline loses the marks of its lines, and no word or figure', () => {
  const outline = '1. 回到码头\n- 许伯喊她\n\n  • 铅封是新的\n2、灯灭了\n3.5 公里外的灯塔\n-5 度的水'
  expect(listOutlineLines(outline)).toEqual([
    '回到码头',
    '许伯喊她',
    '铅封是新的',
    '灯灭了',
    '3.5 公里外的灯塔',
    '-5 度的水',
  ])
})
