/*
 * Checks where a layer is moved to and which writing styles go with it, on small pages written
 * into the body.
 */
import { expect, test } from 'vitest'
import { readPortalWritingContext, resolveLayerPortalTarget } from './portal.ts'

test('a layer leaves the outermost element that must not hold it', () => {
  document.body.innerHTML = '<section><label><b><button><i></i></button></b></label><div></div></section>'
  const section = document.querySelector('section')
  // The label is the outermost unsafe host, so its parent is the target; stopping at the button
  // would give `b`.
  expect(resolveLayerPortalTarget(document.querySelector('i'))).toBe(section)
  expect(resolveLayerPortalTarget(document.querySelector('div'))).toBeUndefined()
  expect(resolveLayerPortalTarget(null)).toBeUndefined()
})

test('it takes the direction of its place along, where that differs', () => {
  document.body.innerHTML = '<section><p style="direction: rtl"></p><p></p></section>'
  const [section, rightToLeft, same] = document.querySelectorAll('section, p')
  if (!section || !rightToLeft || !same) throw new Error('The page is incomplete')
  expect(readPortalWritingContext(rightToLeft, section)).toEqual({ direction: 'rtl' })
  // An empty object means that nothing needs overriding.
  expect(readPortalWritingContext(same, section)).toEqual({})
})
