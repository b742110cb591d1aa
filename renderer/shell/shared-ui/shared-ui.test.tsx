/*
 * Renders the shared controls into a test DOM and checks what their users notice: where the focus
 * goes, what closes a modal, which buttons are enabled and which attributes reach the elements.
 * `ModalPage` and the small helpers after it serve the modal tests; the other tests set up what
 * they need themselves. Most look elements up by role and accessible name, so a changed label can
 * break a test just as changed behaviour can.
 */
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { type FormEvent, type ReactNode, useState } from 'react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { UiEnvironment } from '../../kit/index.ts'
import { BookCover } from './book-cover/book-cover.tsx'
import { Modal, type ModalProps } from './dialogs/modal.tsx'
import { Pagination } from './pagination/pagination.tsx'
import { RequiredChoice, RequiredInput, RequiredTextarea } from './required-field.tsx'
import { SearchInput } from './search-input.tsx'
import { Tabs, TabsList, TabsPanel } from './tabs.tsx'
import { Textarea } from './textarea.tsx'
import { Tooltip } from './tooltips/tooltip.tsx'

beforeEach(() => localStorage.setItem('quillVane_language', 'en-US'))
// The queries of `screen` search the whole document, so anything left over from one test would be
// found by the next.
afterEach(cleanup)

/** A page that opens the modal from a button, in the window or inside a preview. */
function ModalPage({
  isInline,
  hasOpener = true,
  ...modal
}: Partial<ModalProps> & { isInline: boolean; hasOpener?: boolean }) {
  const [isOpen, setIsOpen] = useState(false)
  // Turning `modalDialogs` off makes the modal draw its covering layer, which is how one page
  // serves for both the window and the preview.
  return (
    <UiEnvironment locale="en-US" translate={(key) => key} modalDialogs={!isInline}>
      {(hasOpener || !isOpen) && <button onClick={() => setIsOpen(true)}>Open</button>}
      {isOpen && (
        <Modal title="Cover" closeLabel="Close" {...modal} onClose={() => setIsOpen(false)}>
          A picture
        </Modal>
      )}
    </UiEnvironment>
  )
}

const isOpen = () => screen.queryByText('A picture') !== null
/**
 * The key is pressed on the content, not on the layer, so it also shows that the layer catches
 * keys on their way down to its children.
 */
const pressEscape = () => fireEvent.keyDown(screen.getByText('A picture'), { key: 'Escape' })
const pressOutside = () => {
  // The covering layer and the dialog inside it are both given the title as their name. The layer
  // comes first in the document, and a press counts as outside only when the layer itself is its
  // target.
  const layer = screen.getAllByRole('dialog', { name: 'Cover' })[0]!
  fireEvent.pointerDown(layer)
}

test.each([
  ['closes by Escape', {}, pressEscape, false],
  ['closes by a press outside', {}, pressOutside, false],
  ['holds against a press outside when told so', { dismissOnOutside: false }, pressOutside, true],
  ['still closes by Escape then', { dismissOnOutside: false }, pressEscape, false],
  ['holds against Escape while it must stay', { dismissible: false }, pressEscape, true],
  ['holds against a press outside while it must stay', { dismissible: false }, pressOutside, true],
])('a modal inside a preview %s', async (_name, props, leave, staysOpen) => {
  render(<ModalPage isInline {...props} />)
  await userEvent.click(screen.getByText('Open'))
  leave()
  expect(isOpen()).toBe(staysOpen)
})

test.each([
  ['in the window', false],
  ['inside a preview', true],
])('a modal %s leads the focus back to what opened it', async (_name, isInline) => {
  render(<ModalPage isInline={isInline} />)
  await userEvent.click(screen.getByText('Open'))
  await userEvent.click(screen.getByRole('button', { name: 'Close' }))
  expect(isOpen()).toBe(false)
  // The modal gives the focus back in a microtask after it is unmounted. Awaiting the click leaves
  // time for that; a check in the same breath would come too early.
  expect(document.activeElement).toBe(screen.getByText('Open'))
})

test('the tooltip describes its child beside what the child says itself, and only while it has something to say', () => {
  // Counts the ids in `aria-describedby`: 1 is the button's own, 2 means that the tooltip has
  // added one without replacing it.
  const describedBy = (content: ReactNode) => {
    const { unmount } = render(
      <Tooltip content={content}>
        <button aria-describedby="own">Chapters</button>
      </Tooltip>,
    )
    const ids = screen.getByText('Chapters').getAttribute('aria-describedby')?.split(' ').length
    // Each content is rendered in turn within one test, and two buttons named Chapters would make
    // `getByText` throw.
    unmount()
    return ids
  }
  // Zero is falsy and yet something to say, so it must count like a text; a plain truth check in
  // the tooltip would fail on the first entry.
  expect([0, 'Two', '', false, null].map(describedBy)).toEqual([2, 2, 1, 1, 1])
})

test('Enter searches, but not when it confirms a candidate of the input method', () => {
  const search = vi.fn()
  const handleKeyDown = (event: { key: string }) => event.key === 'Enter' && search()
  render(<SearchInput label="Search" value="灯" onKeyDown={handleKeyDown} />)
  const input = screen.getByRole('searchbox', { name: 'Search' })
  // First case: Enter arrives while the composition is still running.
  fireEvent.compositionStart(input)
  fireEvent.keyDown(input, { key: 'Enter' })
  fireEvent.compositionEnd(input)
  // Second case: the composition is over, and only key code 229, which browsers report for keys an
  // input method handles, tells this Enter from a real one.
  fireEvent.keyDown(input, { key: 'Enter', keyCode: 229 })
  expect(search).not.toHaveBeenCalled()
  fireEvent.keyDown(input, { key: 'Enter' })
  expect(search).toHaveBeenCalledOnce()
})

test('a page lays out the search as one box', () => {
  const { container } = render(<SearchInput label="Search" value="" wrapClassName="grow" />)
  // The class must land on the outermost element, because that is the one the page's layout
  // places.
  expect(container.querySelector('.grow')).toBe(container.firstElementChild)
})

test('clearing the search gives the focus back to it', async () => {
  const clear = vi.fn()
  render(<SearchInput label="Search" value="灯" onClear={clear} />)
  await userEvent.click(screen.getByRole('button', { name: '清除搜索' }))
  expect(clear).toHaveBeenCalledOnce()
  // Nothing had focused the field before, and the mock leaves the text as it is, so the focus can
  // only come from the clear button's handler.
  expect(document.activeElement).toBe(screen.getByRole('searchbox'))
})

// Page 99 is brought down to 5, the last one, so only the way back is open. NaN becomes page 1 and
// 2.9 pages become 2, so only the way forward is. Page 2 of 3 could go both ways, but a busy pager
// allows neither.
test.each([
  { page: 99, totalPages: 5, current: 'Page 5', enabled: ['Previous'] },
  { page: Number.NaN, totalPages: 2.9, current: 'Page 1', enabled: ['Next'] },
  { page: 2, totalPages: 3, busy: true, current: 'Page 2', enabled: [] },
])('the pager at $page of $totalPages', ({ current, enabled, ...props }) => {
  const labels = {
    navigation: 'Pages',
    previous: 'Previous',
    next: 'Next',
    page: (page: number) => `Page ${page}`,
  }
  render(<Pagination {...props} onPageChange={() => {}} labels={labels} />)
  // `current` picks the button by its `aria-current`, and the query throws unless exactly one
  // carries it.
  expect(screen.getByRole('button', { current: 'page' }).getAttribute('aria-label')).toBe(current)
  const steps = ['Previous', 'Next'].filter(
    (name) => !(screen.getByRole('button', { name }) as HTMLButtonElement).disabled,
  )
  expect(steps).toEqual(enabled)
})

test('a panel keeps its content while another tab is chosen only if it is told to', async () => {
  function Page() {
    const [tab, setTab] = useState('one')
    return (
      <Tabs value={tab} onChange={setTab}>
        <TabsList
          items={[
            { id: 'one', label: 'One' },
            { id: 'two', label: 'Two' },
          ]}
        />
        <TabsPanel value="one">first</TabsPanel>
        <TabsPanel value="two" forceMount>
          second
        </TabsPanel>
      </Tabs>
    )
  }
  render(<Page />)
  expect(screen.getByRole('tabpanel', { name: 'One' }).textContent).toBe('first')
  // With `forceMount` the panel is in the document from the start, merely hidden, while the other
  // one is taken out as soon as its tab is left.
  expect(screen.getByText('second').hidden).toBe(true)
  await userEvent.click(screen.getByRole('tab', { name: 'Two' }))
  expect(screen.queryByText('first')).toBeNull()
  expect(screen.getByRole('tabpanel', { name: 'Two' }).textContent).toBe('second')
})

test('Tab leads from a tab to the first control of its panel, also to one that comes late', async () => {
  const panel = (children: ReactNode) => (
    <Tabs value="one" onChange={() => {}}>
      <TabsList items={[{ id: 'one', label: 'One' }]} />
      <TabsPanel value="one">{children}</TabsPanel>
    </Tabs>
  )
  const focusAfterTab = async () => {
    act(() => screen.getByRole('tab').focus())
    await userEvent.tab()
    return document.activeElement?.textContent
  }
  const { rerender } = render(panel('Nothing but text'))
  // Without a control inside, the panel itself takes the focus. The body can't be mistaken for it,
  // as its text would include the tab's label too.
  expect(await focusAfterTab()).toBe('Nothing but text')
  rerender(panel(<button type="button">Change it</button>))
  expect(await focusAfterTab()).toBe('Change it')
})

test('a text area carries its switches to the native element, and none that is off', () => {
  render(<Textarea label="Plain" value="" />)
  render(<Textarea label="Code" value="" variant="code" autoSize />)
  const switches = (name: string) =>
    ['data-text-variant', 'data-auto-size'].map((attribute) =>
      screen.getByRole('textbox', { name }).getAttribute(attribute),
    )
  // A switch that is off has to be absent, not "false", since a style that asks only whether the
  // attribute exists would match either.
  expect(switches('Plain')).toEqual(['default', null])
  expect(switches('Code')).toEqual(['code', 'true'])
})

test('a cover whose picture cannot be had is drawn, until there is another picture', () => {
  const cover = (name: string) => <BookCover title="Tides" genre="" coverUrl={`quillvane-media://${name}`} />
  const { rerender } = render(cover('lost'))
  const picture = () => screen.getByRole('img', { name: 'Tides' }).getAttribute('src')
  fireEvent.error(screen.getByRole('img'))
  // The drawn cover keeps the image role and the title as its name, so the same query finds it;
  // only the `src` is missing.
  expect(picture()).toBeNull()
  rerender(cover('new'))
  // The failure belongs to one address: a new one is tried again in the same mounted cover.
  expect(picture()).toBe('quillvane-media://new')
})

test('whoever sends a form is led to what is missing, one after the other, and reads it there', async () => {
  // The handler stops the real submission and, being a mock, counts how often the form got that
  // far.
  const send = vi.fn((event: FormEvent) => event.preventDefault())
  function Page() {
    // Spaces alone count as empty, so this title is missing although its value isn't an empty
    // string.
    const [title, setTitle] = useState('  ')
    const [volume, setVolume] = useState('')
    const [text, setText] = useState('')
    return (
      <form onSubmit={send}>
        <RequiredInput label="Title" value={title} onChange={setTitle} />
        <RequiredChoice isMissing={volume === ''}>
          <button type="button" onClick={() => setVolume('one')}>
            Volume one
          </button>
        </RequiredChoice>
        <RequiredTextarea label="Text" value={text} onChange={setText} />
        <button type="submit">Create</button>
      </form>
    )
  }
  render(<Page />)
  const create = screen.getByRole('button', { name: 'Create' })
  const title = screen.getByRole('textbox', { name: 'Title' })
  const volume = screen.getByRole('button', { name: 'Volume one' })
  const text = screen.getByRole('textbox', { name: 'Text' })
  // Follows the order of the fields in the form, as the focus goes to the first one that is still
  // invalid.
  const steps = [
    [title, () => userEvent.type(title, 'Tides')],
    [volume, () => userEvent.click(volume)],
    [text, () => userEvent.type(text, 'The lamp was lit.')],
  ] as const
  for (const [missing, fillIn] of steps) {
    await userEvent.click(create)
    // For the choice this is its button, although the fault sits on the hidden checkbox beside it.
    expect(document.activeElement).toBe(missing)
    expect(send).not.toHaveBeenCalled()
    // The first attempt marks all three fields at once, because the browser reports every invalid
    // one. Filling one in must then take away its marks without another attempt to send, so the
    // count falls in each round.
    const faults = document.querySelectorAll('[aria-invalid], [role=alert]').length
    await fillIn()
    expect(document.querySelectorAll('[aria-invalid], [role=alert]').length).toBeLessThan(faults)
  }
  // With nothing missing any more, the same button finally gets through to the handler.
  await userEvent.click(create)
  expect(send).toHaveBeenCalledOnce()
})
