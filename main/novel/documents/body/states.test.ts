/*
 * Checks the way from content to a Yjs state and back. Seeds must match stored bytes exactly,
 * because two devices that seed the same text differently would hold it twice after merging.
 */
import { expect, test } from 'vitest'
import * as Y from 'yjs'
import golden from '../../../../shared/document/golden-chapter.json'
import { bytesToBase64 } from './bytes.ts'
import {
  createLexicalContentFromPlainText,
  documentOf,
  emptyChapterYjsState,
  projectYjsState,
  seedYjsStateFromContent,
} from './states.ts'

test('a seed is the same bytes for ever, so that old and new devices make one body of one text', () => {
  const content = JSON.stringify(golden.content)
  expect(bytesToBase64(seedYjsStateFromContent(content))).toBe(golden.seed)
  expect(projectYjsState(seedYjsStateFromContent(content)).content).toBe(content)
})

test('texts become a paragraph per line', () => {
  // Only a line feed ends a paragraph: the carriage return stays in the text. The empty line in
  // the third case is a paragraph too, hence four breaks in a row.
  for (const [text, plainText, wordCount] of [
    ['', '', 0],
    ['x\ny', 'x\n\ny', 2],
    ['a\n\nb\r', 'a\n\n\n\nb\r', 2],
  ] as const) {
    const content = createLexicalContentFromPlainText(text)
    expect(projectYjsState(seedYjsStateFromContent(content))).toMatchObject({ plainText, wordCount })
  }
})

test('an empty chapter is written as the library writes it, whatever number its writer has', () => {
  expect(emptyChapterYjsState('')).toEqual(
    Buffer.from(seedYjsStateFromContent(createLexicalContentFromPlainText(''))),
  )
  // Yjs writes client numbers in a varying number of bytes, so many names are tried. Loading a
  // state and encoding it again must give the same bytes.
  for (let number = 0; number < 300; number++) {
    const state = emptyChapterYjsState(`chapter ${number}`)
    expect(Buffer.from(Y.encodeStateAsUpdate(documentOf(state)))).toEqual(state)
  }
})

test('each new chapter is a body of its own, and what is no body is refused', () => {
  const [one, two] = [emptyChapterYjsState('one'), emptyChapterYjsState('two')]
  expect(one).not.toEqual(two)
  expect(projectYjsState(one)).toEqual(projectYjsState(two))
  expect(() => projectYjsState(new Uint8Array([9, 9, 9]))).toThrow()
  expect(() => seedYjsStateFromContent('{"root":{"children":[{"type":"image"}]}}')).toThrow('image')
})
