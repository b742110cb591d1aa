/*
 * Checks the rules for choosing keys: which chords judgeChord frees, refuses or finds taken, and
 * which overrides withChord leaves behind. The cases run against the real COMMANDS, so a changed
 * default binding can change what they expect.
 */
import { expect, test } from 'vitest'
import { COMMANDS } from '../../../shell/index.ts'
import { judgeChord, withChord } from './key-choice.ts'

const CHAPTER = 'writing.newChapter'

test.each([
  ['Mod+Alt+J', {}, { kind: 'free' }],
  ['F7', {}, { kind: 'free' }],
  ['J', {}, { reasonKey: 'shortcuts.refused.modifier' }],
  ['Shift+J', {}, { reasonKey: 'shortcuts.refused.modifier' }],
  ['Alt+J', {}, { reasonKey: 'shortcuts.refused.modifier' }],
  ['Mod+F', {}, { reasonKey: 'shortcuts.refused.search' }],
  ['F3', {}, { reasonKey: 'shortcuts.refused.search' }],
  ['Mod+K', {}, { reasonKey: 'shortcuts.refused.palette' }],
  ['Mod+-', {}, { reasonKey: 'shortcuts.refused.zoom' }],
  ['Mod+Shift+Z', {}, { reasonKey: 'shortcuts.refused.editing' }],
  ['Mod+M', {}, { kind: 'taken', commandId: 'writing.newVolume' }],
  ['Mod+M', { 'writing.newVolume': null }, { kind: 'free' }],
])('%s with %o', (chord, overrides, verdict) => {
  // toMatchObject compares only the listed properties, so refused rows may give the reason alone
  // and taken rows may omit labelKey.
  expect(judgeChord(chord, CHAPTER, overrides)).toMatchObject(verdict)
})

test('keys belong to one command, and a default needs no entry', () => {
  const taken = withChord({}, CHAPTER, 'Mod+M')
  expect(taken).toEqual({ [CHAPTER]: 'Mod+M', 'writing.newVolume': null })
  // Mod+N is the chapter command's default, so its entry goes; the volume command stays without
  // keys.
  expect(withChord(taken, CHAPTER, 'Mod+N')).toEqual({ 'writing.newVolume': null })
})

test('every command can have its first keys back', () => {
  // The id is paired with the verdict so that a failure names its command.
  for (const { id, defaultBinding } of COMMANDS)
    if (defaultBinding) expect([id, judgeChord(defaultBinding, id, {})]).toEqual([id, { kind: 'free' }])
})
