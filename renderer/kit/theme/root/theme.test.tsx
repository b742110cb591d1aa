/*
 * Renders theme roots into a DOM and checks what they leave in the document: style elements in the
 * head, attributes on the root element, and the theme name that content outside a root sees. The
 * last test replaces matchMedia to drive a media query by hand.
 */
import { act, cleanup, render, renderHook, waitFor } from '@testing-library/react'
import { renderToString } from 'react-dom/server'
import { afterEach, expect, test, vi } from 'vitest'
import { defineTheme } from '../definition.ts'
import { productTheme } from '../product/theme.ts'
import { useThemeName } from '../theme-name.ts'
import { useMediaQuery } from './media-query.ts'
import { Theme, ThemeProvider } from './theme.tsx'

const sage = defineTheme({ name: 'sage', tokens: { '--gap': '1px' } })
const slate = defineTheme({ name: 'slate', tokens: { '--gap': '2px' } })

// Unmounting runs the effect cleanups, which matters because the injected styles and their
// counters are shared by the whole module.
afterEach(cleanup)

/**
 * An empty selector counts every style element in the head.
 */
const count = (selector: string) => document.head.querySelectorAll(`style${selector}`).length
const root = document.documentElement

test('the styles of a theme stand in the page once, for as long as a root has it', () => {
  const first = render(<Theme theme={sage} />)
  const second = render(<Theme theme={sage} />)
  const other = render(<Theme theme={slate} />)
  expect([count('[data-velmor-theme="sage"]'), count('[data-velmor-theme-prose="sage"]')]).toEqual([1, 1])
  expect([count('[data-velmor-theme="slate"]'), count('[data-velmor-theme-base]')]).toEqual([1, 1])
  expect(document.head.querySelector('[data-velmor-theme="sage"]')?.textContent).toMatch(
    /^@layer velmor-theme \{\n@scope/,
  )

  second.unmount()
  expect(count('[data-velmor-theme="sage"]')).toBe(1)
  first.unmount()
  // The base styles are counted per injected theme: sage and slate bring the count to 2, sage's
  // cleanup takes it to 1, and only slate's removes them.
  expect([count('[data-velmor-theme="sage"]'), count('[data-velmor-theme-base]')]).toEqual([0, 1])
  other.unmount()
  expect(count('')).toBe(0)
})

test('a theme from the page stylesheet adds no styles but marks its root', () => {
  const { container } = render(<Theme theme={{ ...sage, __built: true }} mode="dark" />)
  expect(count('')).toBe(0)
  expect(container.querySelector('[data-velmor-theme="sage"][data-theme="dark"]')).not.toBeNull()
})

test('only the outermost root speaks for the document', () => {
  const nested = <Theme theme={slate} mode="light" />
  const view = render(
    <Theme theme={sage} mode="dark">
      {nested}
    </Theme>,
  )
  expect([root.dataset['theme'], root.dataset['velmorTheme']]).toEqual(['dark', 'sage'])
  // Without a mode the document loses its colour scheme mark; the nested root's "light" does not
  // take its place.
  view.rerender(<Theme theme={sage}>{nested}</Theme>)
  expect([root.dataset['theme'], root.dataset['velmorTheme']]).toEqual([undefined, 'sage'])
  view.unmount()
  expect(root.dataset['velmorTheme']).toBeUndefined()
})

test('a page without a theme root has the product theme, and may have a dark part', () => {
  // Stands in for the mark that the build writes into the page; set by hand, it is also removed by
  // hand below.
  root.dataset['velmorTheme'] = productTheme.name
  const { container } = render(<ThemeProvider theme="dark" />)
  expect(renderHook(useThemeName).result.current).toBe(productTheme.name)
  expect(
    container.querySelector(`[data-velmor-theme="${productTheme.name}"][data-theme="dark"]`),
  ).not.toBeNull()
  expect(root.dataset['theme']).toBeUndefined()
  delete root.dataset['velmorTheme']
})

test('content beside the theme root follows the theme of the page', async () => {
  const beside = renderHook(useThemeName)
  expect(beside.result.current).toBeUndefined()
  const view = render(<Theme theme={sage} />)
  // A MutationObserver reports after the change and not during it, so the new name has to be
  // waited for.
  await waitFor(() => expect(beside.result.current).toBe('sage'))
  view.rerender(<Theme theme={slate} />)
  await waitFor(() => expect(beside.result.current).toBe('slate'))
})

test('a media query is followed live, and has an answer where there is no window', () => {
  const listeners = new Set<() => void>()
  const list = {
    matches: false,
    addEventListener: (_: string, listener: () => void) => listeners.add(listener),
    removeEventListener: (_: string, listener: () => void) => listeners.delete(listener),
  }
  // Each call returns the same object, so a changed `matches` shows in the next snapshot.
  vi.spyOn(window, 'matchMedia').mockReturnValue(list as unknown as MediaQueryList)
  const { result, unmount } = renderHook(() => useMediaQuery('(width < 640px)'))
  expect(result.current).toBe(false)
  list.matches = true
  // Changing the field tells React nothing; the listeners must run for the hook to read it again.
  act(() => listeners.forEach((notify) => notify()))
  expect(result.current).toBe(true)
  unmount()
  expect(listeners.size).toBe(0)

  const Answer = () => String(useMediaQuery('(width < 640px)', true))
  // Rendering to a string uses the server snapshot, which is the default passed in.
  expect(renderToString(<Answer />)).toBe('true')
})
