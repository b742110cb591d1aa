/*
 * These tests pin how a preset turns titles, paragraphs and notes into what a platform gets, for a
 * whole export and for one copied chapter. Both ways share one plan, so the copy must give the
 * same layout and notices.
 */
import { expect, test } from 'vitest'
import { buildPlatformExportPlan, planPlatformCopy, renderTitle, resolveExportPreset } from './index.ts'

// The number goes in before the title, and the title through a function, so "{n}" and "$&" in a
// title survive.
test.each([
  ['fanqie', 3, '回家', '第3章 回家'],
  ['fanqie', 3, '', '第3章'],
  ['qidian', 3, ' 第三章回家 ', '第三章回家'],
  ['qidian', 3, '第3回 回家', '第3回 回家'],
  ['qimao', 3, '第一回合', '第3章 第一回合'],
  ['qimao', 3, '第二节课', '第3章 第二节课'],
  ['fanqie', 3, '$& {n}', '第3章 $& {n}'],
  ['generic', 3, 'The  storm', 'The storm'],
  ['generic', 3, '  ', '第3章'],
  ['unheard of', 3, '回家', '回家'],
])('under %s chapter %i titled %j reads %j', (preset, number, title, expected) => {
  expect(renderTitle(resolveExportPreset(preset), number, title)).toBe(expected)
})

test('a platform gets its own layout, and the author hears what it does not accept', () => {
  const chapter = { paragraphs: ['潮来了。', 'Hello 2024'], authorNote: ' 谢谢 ' }
  const plan = buildPlatformExportPlan(
    [
      { ...chapter, id: 'a', orderIndex: 1, title: '尾声' },
      { ...chapter, id: 'b', orderIndex: 2, title: ' 尾声 ' },
      { ...chapter, id: 'c', orderIndex: 7, title: '' },
    ],
    'jjwxc',
  )
  const always = 'jjwxc_author_note_separate'
  // Titles are compared trimmed, so the first two collide; the empty one falls back to its
  // orderIndex, 7, not its place, 3.
  expect(plan.chapters.map(({ titleText, notices }) => [titleText, notices])).toEqual([
    ['尾声', [always, 'jjwxc_title_duplicate']],
    ['尾声', [always, 'jjwxc_title_duplicate']],
    ['第7章', [always, 'jjwxc_title_empty']],
  ])
  expect(plan.chapters[0]).toMatchObject({
    bodyText: '\u3000\u3000潮来了。\n\n\u3000\u3000Hello 2024',
    authorNoteText: '谢谢',
    wordCount: 5,
  })
  // The same paragraphs count 5 under the local rule and 6 here.
  const [billed] = buildPlatformExportPlan(
    [{ ...chapter, id: 'a', orderIndex: 1, title: '' }],
    'qidian',
  ).chapters
  expect(billed?.wordCount).toBe(6)
})

test('a copied chapter is told that another one has its title, wherever that stands', () => {
  const chapter = {
    id: 'b',
    orderIndex: 2,
    title: '夜',
    paragraphs: ['灯。', '', '潮。'],
    authorNote: ' 谢谢 ',
  }
  // Chapter "b" is in this list too and is left out by its id; the duplicate is "c".
  const chapters = ['潮', '夜', '夜'].map((title, at) => ({ id: 'abc'[at]!, orderIndex: at + 1, title }))
  // The empty paragraph gets no indent but is still joined on both sides, hence four line breaks.
  expect(planPlatformCopy({ chapter, chapters, preset: 'jjwxc' })).toMatchObject({
    titleText: '夜',
    bodyText: '\u3000\u3000灯。\n\n\n\n\u3000\u3000潮。',
    authorNoteText: '谢谢',
    notices: ['jjwxc_author_note_separate', 'jjwxc_title_duplicate'],
  })
  expect(planPlatformCopy({ chapter, chapters: [], preset: 'fanqie' }).titleText).toBe('第2章 夜')
})
