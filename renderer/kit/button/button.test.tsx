/*
 * Checks the button through what a user or a screen reader meets: clicks, form submission,
 * accessible names and links. The click tests cover the guard that use-button-click.ts puts before
 * a handler, and the link test covers the choice between an environment link and a plain anchor.
 */
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import type { FormEventHandler } from 'react'
import { afterEach, expect, test, vi } from 'vitest'
import { Button } from './button.tsx'
import { createLinkWithTo, LinkProvider } from './link.tsx'

afterEach(cleanup)

test('a button that cannot act submits no form either', () => {
  const onSubmit = vi.fn((event: { preventDefault: () => void }) => event.preventDefault())
  const { rerender } = render(<SaveForm onSubmit={onSubmit} />)
  fireEvent.click(screen.getByRole('button'))
  expect(onSubmit).toHaveBeenCalledOnce()

  // These cases stop the click in two ways. Disabled without a reason, the button has the native
  // attribute; with a tooltip or while loading it stays focusable, and only the cancelled default
  // holds the form back.
  for (const props of [
    { isDisabled: true, tooltip: 'Name it first' },
    { isDisabled: true },
    { isLoading: true },
  ]) {
    rerender(<SaveForm onSubmit={onSubmit} {...props} />)
    fireEvent.click(screen.getByRole('button'))
  }
  expect(onSubmit).toHaveBeenCalledOnce()
})

function SaveForm({ onSubmit, ...props }: { onSubmit: FormEventHandler; isDisabled?: boolean }) {
  return (
    <form onSubmit={onSubmit}>
      <Button type="submit" label="Save" {...props} />
    </form>
  )
}

test.each([
  ['once while it runs', false, 1],
  ['again on each press when it may be interrupted', true, 2],
])('its work starts %s, and once more after it failed', async (_, isInterruptible, runs) => {
  // Each run leaves its resolver here, so the work stays pending until the test settles it.
  const settle: (() => void)[] = []
  const work = vi.fn(() => new Promise<void>((resolve) => settle.push(resolve)))
  render(<Button label="Sync" clickAction={work} isInterruptible={isInterruptible} />)
  const press = () => act(async () => void fireEvent.click(screen.getByRole('button')))
  await press()
  await press()
  expect(work).toHaveBeenCalledTimes(runs)
  // Settling clears the running flag, so the next press counts in both cases: 1 becomes 2, and 2
  // becomes 3.
  await act(async () => settle.forEach((resolve) => resolve()))
  await press()
  expect(work).toHaveBeenCalledTimes(runs + 1)
  await act(async () => settle.forEach((resolve) => resolve()))
})

test('a handler that prevents the default holds the work back', () => {
  const work = vi.fn()
  render(<Button label="Sync" onClick={(event) => event.preventDefault()} clickAction={work} />)
  fireEvent.click(screen.getByRole('button'))
  expect(work).not.toHaveBeenCalled()
})

test('keeps its name while it shows an icon, other content or its progress', () => {
  render(
    <>
      <Button label="Close" isIconOnly icon="close" />
      <Button label="Chapters" variant="disclosure">
        Twelve of them
      </Button>
      <Button label="Export" isLoading />
    </>,
  )
  // The last name joins the spinner's label to the visible text. A missing name makes the query
  // throw, so no assertion is needed.
  const names = ['Close', 'Chapters', 'Loading Export']
  for (const name of names) screen.getByRole('button', { name })
})

test('links go through the component of the environment; a disabled one leads nowhere', () => {
  const RouterLink = ({ to, ...attributes }: { to?: string }) => <a data-to={to} {...attributes} />
  const Link = createLinkWithTo(RouterLink)
  render(
    <LinkProvider component={Link}>
      <Button label="Home" href="/home" />
      <Button label="Trash" href="/trash" isDisabled />
    </LinkProvider>,
  )
  expect(Link.displayName).toBe('LinkWithTo(RouterLink)')
  expect(screen.getByRole('link', { name: 'Home' }).dataset.to).toBe('/home')
  // An anchor without an address has no link role by itself; the query finds this one by its
  // explicit role.
  expect(screen.getByRole('link', { name: 'Trash' }).hasAttribute('href')).toBe(false)
})
