/*
 * Checks that a note leading to a paragraph or a mention is used up by the first findPlace, after
 * which the remembered paragraph counts again.
 */
import { expect, test } from 'vitest'
import { accountStorage, selectAccountStorage } from '../../shell/index.ts'
import { findPlace, recallPlace } from './chapter-places.ts'

test.each([
  ['a paragraph', { scroll_to_paragraph: '3' }, 3],
  [
    'a mention',
    { scroll_to_paragraph: '12', highlight_mention: '{"mentionText":"灯塔"}' },
    { text: '灯塔', start: 12 },
  ],
  [
    'a mention whose words are lost',
    { scroll_to_paragraph: '12', highlight_mention: '{' },
    { text: '', start: 12 },
  ],
])('whoever leads an author to %s is followed once', (name, notes, place) => {
  selectAccountStorage('lin')
  // The name of the case serves as the chapter id, so places that the module keeps from one case
  // don't reach the next.
  recallPlace({ chapterId: name, paragraphIndex: 7, updatedAt: 0 })
  for (const [note, value] of Object.entries(notes))
    accountStorage.setItem(`quillVane_${note}_${name}`, value)
  expect([findPlace(name), findPlace(name)]).toEqual([place, 7])
})
