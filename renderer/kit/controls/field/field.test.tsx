/*
 * Renders the label, the field, a text input and an input group into a DOM and checks what a
 * reader or a screen reader gets from them: the wording of the label, the ids in
 * `aria-describedby`, the live regions and the focus after a press. Where a case depends on
 * change, the same tree is rendered again with other props, so the checks also cover what an
 * update leaves behind. Queries go by role and accessible name, which makes the label wiring part
 * of each such check.
 */
import { cleanup, fireEvent, render, screen } from '@testing-library/react'
import type { ReactNode } from 'react'
import { afterEach, expect, test } from 'vitest'
import { FormLayoutContext, type FormLayout } from '../../input/form-layout-context.ts'
import { TextInput } from '../text-input/text-input.tsx'
import type { FieldStatusVariant } from './field-ids.ts'
import { FieldLabel } from './field-label.tsx'
import { Field } from './field.tsx'
import { InputGroup } from './input-group.tsx'

// Takes down what a test rendered. A tree left standing would give the next `getByRole('textbox')`
// two matches, and it throws on more than one.
afterEach(cleanup)

// A mark is spelled out where it departs from the form's default: with the default 'required', a
// required field reads just "Title" and an optional one "Title ∙ Optional". With both marks set,
// optional wins.
test.each<[FormLayout['defaultOptionality'], object, string]>([
  [undefined, { isRequired: true }, 'Title ∙ Required'],
  [undefined, { isRequired: true, isOptional: true }, 'Title ∙ Optional'],
  ['required', { isRequired: true }, 'Title'],
  ['required', { isOptional: true }, 'Title ∙ Optional'],
  ['optional', { isOptional: true }, 'Title'],
  ['optional', { isRequired: true }, 'Title ∙ Required'],
])('in a form of %s fields one with %j reads "%s"', (defaultOptionality, marks, text) => {
  const { container } = render(
    <FormLayoutContext value={{ direction: 'vertical', defaultOptionality }}>
      <FieldLabel label="Title" {...marks} />
    </FormLayoutContext>,
  )
  expect(container.textContent).toBe(text)
})

test.each<[FieldStatusVariant, boolean]>([
  ['attached', true],
  ['detached', true],
  ['tooltip', false],
])('an input with %s status is described by exactly the texts that are there', (statusVariant, isShown) => {
  // Without an argument the status keeps its type 'error' and loses just its words.
  const input = (message?: string) => (
    <TextInput
      id="goal"
      label="Goal"
      value=""
      description="Words a day"
      status={{ type: 'error', message }}
      statusVariant={statusVariant}
    />
  )
  const { rerender } = render(input('Write a number'))
  const describedBy = () => screen.getByRole('textbox').getAttribute('aria-describedby')
  if (isShown) expect(describedBy()).toBe('goal-desc goal-status')
  // An id that points at no element is silently ignored by browsers, so each one is looked up.
  // This holds for the tooltip variant too, whose exact ids are left open above.
  for (const id of describedBy()?.split(' ') ?? []) expect(document.getElementById(id), id).not.toBeNull()
  expect(screen.getByRole('textbox').getAttribute('aria-invalid')).toBe('true')
  rerender(input())
  expect(describedBy()).toBe('goal-desc')
})

test('a status is read aloud when it comes and when it changes, trouble at once', () => {
  const field = (type: 'error' | 'warning', message: ReactNode) => (
    <Field label="Goal" inputID="goal" status={{ type, message }} />
  )
  const spoken = (politeness: string) =>
    document.querySelector(`[aria-live="${politeness}"]`)?.textContent?.trim()
  const { rerender } = render(field('error', 'Write a number'))
  expect(spoken('assertive')).toBe('Write a number')
  rerender(field('error', <b>Still none</b>))
  expect(spoken('assertive')).toBe('Still none')
  // A drawn message is a new one with every render, and still the same words.
  const speech = document.querySelector('[aria-live="assertive"]')?.textContent
  // Compared untrimmed, unlike `spoken`, so that even a change in white space counts as a change
  // of the region.
  rerender(field('error', <b>Still none</b>))
  expect(document.querySelector('[aria-live="assertive"]')?.textContent).toBe(speech)
  rerender(field('warning', 'Rather many'))
  expect(spoken('polite')).toBe('Rather many')
})

test('a press on the description reaches the input, but none of a group', () => {
  render(
    <>
      <TextInput label="Title" value="" description="On the cover" />
      <InputGroup label="Route" description="From here to there">
        <TextInput label="From" value="" />
      </InputGroup>
    </>,
  )
  // The group's press comes first, while nothing has focus and `activeElement` is therefore the
  // body. After the other press the text input would hold it.
  fireEvent.click(screen.getByText('From here to there'))
  expect(document.activeElement).toBe(document.body)
  fireEvent.click(screen.getByText('On the cover'))
  expect(document.activeElement).toBe(screen.getByRole('textbox', { name: 'Title' }))
})

test('a group names itself and describes its inputs; without texts it claims none', () => {
  const { rerender } = render(
    <InputGroup label="Route" status={{ type: 'error', message: 'No end' }}>
      <TextInput label="From" value="" />
    </InputGroup>,
  )
  const group = screen.getByRole('group', { name: 'Route' })
  const input = screen.getByRole('textbox', { name: 'From' })
  // `getElementById` takes the whole attribute as one id, so this also proves that a group without
  // a description lists the message alone.
  for (const element of [group, input]) {
    expect(document.getElementById(element.getAttribute('aria-describedby') ?? '')?.textContent).toBe(
      'No end',
    )
  }
  rerender(
    <InputGroup label="Route">
      <TextInput label="From" value="" />
    </InputGroup>,
  )
  expect(group.hasAttribute('aria-describedby')).toBe(false)
})
