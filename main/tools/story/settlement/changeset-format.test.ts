/*
 * Parses each language's example records with the schemas that staging applies to single changes,
 * so that a copied example has a valid shape.
 */
import { expect, test } from 'vitest'
import { CHANGESET_ITEMS, CHANGESET_SECTIONS } from '../../../story/index.ts'
import { formatNotes } from './changeset-format.ts'

test.each(['zh-CN', 'en-US'] as const)('each example of a record is one, as it stands, in %s', (language) => {
  const { records } = formatNotes(language)
  for (const section of CHANGESET_SECTIONS)
    expect(CHANGESET_ITEMS[section].safeParse(records[section]), section).toMatchObject({ success: true })
})
