/*
 * Checks what happens to the mounted conversation when the author comes to another page. Paths go
 * through routeScopeOf first, so the reading of addresses is tested along with the decision.
 */
import { expect, test } from 'vitest'
import type { MountedSession } from '../../assistant-store.ts'
import { resolveMountedSession, routeScopeOf } from './scope.ts'

const tides = routeScopeOf('/projects/tides')
/**
 * Neither wanted nor a draft, so that each case below adds just what it is about.
 */
const ofTides: MountedSession = { sessionId: 's', scope: tides, isDraft: false }

// The fifth case differs from the third in the running answer alone, and that turns "resolve" into
// "keep". The last two differ in isWanted alone: a new talk that was asked for is followed by
// another new one.
test.each([
  ['nothing yet', null, '/projects/tides', false, 'resolve'],
  ['a talk about this novel', ofTides, '/projects/tides', false, 'keep'],
  ['a talk about another novel', ofTides, '/projects/swords', false, 'resolve'],
  [
    'the talk that has just made this novel',
    { sessionId: 's', scope: { scopeType: 'global' }, isDraft: false, madeProjectId: 'tides' },
    '/projects/tides',
    false,
    'keep',
  ],
  ['a talk about another novel that is being answered', ofTides, '/projects/swords', true, 'keep'],
  ['a new talk that was wanted', { ...ofTides, isDraft: true, isWanted: true }, '/', false, 'draft'],
  ['a new talk for want of any', { ...ofTides, isDraft: true, isWanted: false }, '/', false, 'resolve'],
] as const)(
  'with %s on the pane, coming to another page leads to "%s"',
  (_what, mounted, path, isAnswering, outcome) => {
    expect(resolveMountedSession(routeScopeOf(path), mounted, isAnswering)).toBe(outcome)
  },
)
