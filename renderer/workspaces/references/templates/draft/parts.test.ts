/*
 * Checks that a template survives being split into flat parts and built again, and that comparing
 * two drafts yields the parts that differ and no others. One draft and its parts serve the whole
 * file; the next versions are copies with another volume list, so the shared draft is never
 * altered.
 */
import { expect, test } from 'vitest'
import { changesBetween, draftOf, partsOf, type TemplateDraft } from './parts.ts'

/**
 * The empty texts of `hero` and `office` get no part of their own; the round trip holds because
 * the blank of `templateParameters` puts them back.
 */
const draft: TemplateDraft = {
  title: 'A craft nobody wants',
  sections: [{ id: 's', kind: 'method', category: 'pacing', title: 'One part short', content: 'Each time.' }],
  structure: {
    scaffoldVersion: 2,
    summary: '{{hero}} mends.',
    useCases: ['Guild novels'],
    templateParameters: [
      { key: 'hero', label: 'Hero', description: '', defaultValue: 'Wren' },
      { key: 'office', label: 'Office', description: '', defaultValue: '' },
    ],
    rulesTemplate: { content: 'Past tense.', guidelines: ['No dreams.'] },
    assetTemplates: { characters: [{ id: 'hero', type: 'character', name: '{{hero}}', importance: 5 }] },
    volumesOutlineTemplate: [
      { id: 'v1', volumeNumber: 1, title: 'In', targetWordCount: 500, chapters: [{ title: 'Day one' }] },
      { id: 'v2', volumeNumber: 2, title: 'Out' },
    ],
  },
}
const parts = partsOf(draft)
const withVolumes = (volumes: TemplateDraft['structure']['volumesOutlineTemplate']): TemplateDraft => ({
  ...draft,
  structure: { ...draft.structure, volumesOutlineTemplate: volumes },
})
const [first, second] = draft.structure.volumesOutlineTemplate!

test('a template comes back from its parts, and what has not changed stays the same object', () => {
  expect(draftOf(parts)).toEqual(draft)
  const other = draftOf({ ...parts, 'volumesOutlineTemplate:v2.title': 'Away' }, draft)
  expect(other.structure.volumesOutlineTemplate![1]!.title).toBe('Away')
  // Identity, not equality: `v1` is built anew and then swapped for the previous object, since its
  // fields match and its part for `chapters` is that very array.
  expect(other.structure.volumesOutlineTemplate![0]).toBe(first)
  expect(other.sections).toBe(draft.sections)
  expect(other.structure.templateParameters).toBe(draft.structure.templateParameters)
})

test.each([
  [
    'a field',
    withVolumes([first!, { ...second!, title: 'Away' }]),
    { 'volumesOutlineTemplate:v2.title': 'Away' },
  ],
  [
    'a number that was cleared',
    withVolumes([{ ...first!, targetWordCount: undefined }, second!]),
    { 'volumesOutlineTemplate:v1.targetWordCount': null },
  ],
  ['an empty text where there was none', withVolumes([first!, { ...second!, summary: '' }]), {}],
  ['a removed item', withVolumes([second!]), { 'volumesOutlineTemplate:v1.place': null }],
  [
    'another item',
    withVolumes([first!, second!, { id: 'v3', volumeNumber: 3, title: '' }]),
    {
      'volumesOutlineTemplate:v3.volumeNumber': 3,
      'volumesOutlineTemplate:v3.title': null,
      'volumesOutlineTemplate:v3.place': 2,
    },
  ],
])('%s is what has changed, and nothing else', (_, next, changes) => {
  expect(changesBetween(draft, next, parts)).toEqual(changes)
  // With `v1` removed, the merged parts still say place 1 for `v2`; rebuilding and splitting again
  // counts it as 0, as in `next`.
  expect(partsOf(draftOf({ ...parts, ...changes }))).toEqual(partsOf(next))
})
