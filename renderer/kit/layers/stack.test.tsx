/*
 * Drives the layer stack through the dismissal hook, with small components that register as layers
 * and note their name when they are closed. Escape is pressed on the body and bubbles to the one
 * document listener, which picks the topmost layer. The cases cover the ranking of layers, input
 * methods, keys already used, the life of the listener and close requests that do not come from
 * Escape. The stack is module state, so the cleanup after each test must unmount the layers, or
 * they would stay registered for the next one.
 */
import { cleanup, fireEvent, render, renderHook } from '@testing-library/react'
import type { ReactNode } from 'react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { LayerDepthProvider, useLayerDismissal, type LayerDismissalOptions } from './dismissal.ts'

afterEach(cleanup)

let closed: string[] = []
beforeEach(() => {
  closed = []
})

interface LayerProps extends Partial<LayerDismissalOptions> {
  name: string
  children?: ReactNode
}

/**
 * The caller's options are spread last and so replace the defaults. The id matches the name, which
 * lets the stack compare containers by the DOM.
 */
function Layer({ name, children, ...options }: LayerProps) {
  useLayerDismissal({
    isActive: true,
    onDismiss: () => closed.push(name),
    getContainer: () => document.getElementById(name),
    ...options,
  })
  return <div id={name}>{children}</div>
}

/**
 * Answers whether the press was taken: `fireEvent` returns false when the default action was
 * prevented, hence the negation.
 */
const pressEscape = (init: KeyboardEventInit = {}) =>
  !fireEvent.keyDown(document.body, { key: 'Escape', ...init })

test.each<[string, ReactNode, string[]]>([
  [
    'nested deeper',
    <Layer key="" name="outer">
      <LayerDepthProvider>
        <Layer name="inner" />
      </LayerDepthProvider>
    </Layer>,
    ['inner'],
  ],
  // Effects run from the inside out: the outer layer is the later one here.
  [
    'contained',
    <Layer key="" name="outer">
      <Layer name="inner" />
    </Layer>,
    ['inner'],
  ],
  ['later', [<Layer key="1" name="first" />, <Layer key="2" name="second" />], ['second']],
  [
    'present',
    [<Layer key="1" name="first" />, <Layer key="2" name="second" isPresent={() => false} />],
    ['first'],
  ],
  [
    'shielding the others',
    [<Layer key="1" name="first" />, <Layer key="2" name="second" escapeBehavior="block" />],
    [],
  ],
])('Escape goes to the one layer that is %s', (_reason, layers, expected) => {
  render(layers)
  expect(pressEscape()).toBe(true)
  expect(closed).toEqual(expected)
})

// Sequence numbers decide between these siblings. Had the first layer received a new number with
// its changed behavior, it would rank as the later one and close instead.
test('a layer that registers again keeps its place', () => {
  const layers = (behavior: 'close' | 'block') => [
    <Layer key="1" name="first" escapeBehavior={behavior} />,
    <Layer key="2" name="second" />,
  ]
  const { rerender } = render(layers('block'))
  rerender(layers('close'))
  pressEscape()
  expect(closed).toEqual(['second'])
})

// Presses of an input method are prevented although nothing closes, so that the browser does not
// close a native layer either. The Enter case overrides the key and leaves the handler at once,
// with its default untouched.
test.each<[string, KeyboardEventInit, boolean]>([
  ['an input method', { keyCode: 229 } as KeyboardEventInit, true],
  ['a composition', { isComposing: true }, true],
  ['another key', { key: 'Enter' }, false],
])('a press of %s closes nothing', (_name, init, isPrevented) => {
  render(<Layer name="only" />)
  expect(pressEscape(init)).toBe(isPrevented)
  expect(closed).toEqual([])
})

test('an Escape that a control inside has used closes nothing', () => {
  const { getByRole } = render(
    <Layer name="only">
      <input onKeyDown={(event) => event.preventDefault()} />
    </Layer>,
  )
  // React handles the event at its root container, below the document, so the stack's listener
  // already finds the default prevented.
  fireEvent.keyDown(getByRole('textbox'), { key: 'Escape' })
  expect(closed).toEqual([])
})

test('the page is listened to only while there is a layer', () => {
  const add = vi.spyOn(document, 'addEventListener')
  const remove = vi.spyOn(document, 'removeEventListener')
  const keydowns = (spy: typeof add | typeof remove) =>
    spy.mock.calls.filter(([name]) => name === 'keydown').length
  const { rerender } = render(<Layer name="only" isActive={false} />)
  expect(keydowns(add)).toBe(0)
  rerender(<Layer name="only" />)
  expect(keydowns(add)).toBe(1)
  rerender(<Layer name="only" isEnabled={false} />)
  expect(keydowns(remove)).toBe(1)
  expect(pressEscape()).toBe(false)
})

// Neither layer names a container, so the one opened later is on top. A blur ends the composition
// too, for the case that no end event arrives.
test('a close request from elsewhere counts only for the topmost layer outside composition', () => {
  const useAsked = () => useLayerDismissal({ isActive: true, onDismiss: () => undefined })
  const { result: lower } = renderHook(useAsked)
  const { result: upper } = renderHook(useAsked)
  expect([lower.current(), upper.current()]).toEqual([false, true])
  fireEvent.compositionStart(document.body)
  expect(upper.current()).toBe(false)
  fireEvent.blur(document.body)
  expect(upper.current()).toBe(true)
})
