/*
 * Shows the kit's keyboard, scrolling and input hooks at work on small examples that Section
 * stacks in one column. People joins three hooks on one toolbar, so each focus or key event passes
 * through several handlers in a fixed order. Strip, Field and Choice each take props or a ref from
 * a hook and put them on plain elements, which keep their own styles. The only React state is the
 * index of the focused name in People; the other examples leave theirs to the hooks and the DOM.
 */
import * as stylex from '@stylexjs/stylex'
import { useRef, useState } from 'react'
import {
  Button,
  Kbd,
  Stack,
  Text,
  useIndicatorFocusRing,
  useInputContainer,
  useInputStatusIcon,
  useKeyboardHint,
  useListFocus,
  useScrollableArea,
  useTypeahead,
  type InputStatusIconOptions,
} from '../../kit/index.ts'
import { color, layout, radius, size, spacing } from '../../kit/tokens.stylex.ts'

export const title = 'Keys, scrolling and inputs'

const PEOPLE = ['Ada', 'Bea', 'Ben', 'Brida', 'Carl']

const styles = stylex.create({
  viewport: {
    width: 280,
    borderWidth: layout.borderWidth,
    borderStyle: 'solid',
    borderColor: color.border,
    borderRadius: radius.element,
  },
  wide: { display: 'flex', gap: spacing[2], padding: spacing[2], width: 'max-content' },
  field: {
    display: 'flex',
    alignItems: 'center',
    gap: spacing[2],
    boxSizing: 'border-box',
    width: 280,
    height: size.elementMd,
    paddingInline: spacing[2],
    borderWidth: layout.borderWidth,
    borderStyle: 'solid',
    borderColor: color.borderEmphasized,
    borderRadius: radius.element,
    backgroundColor: color.backgroundSurface,
  },
  input: {
    flexGrow: 1,
    minWidth: 0,
    borderStyle: 'none',
    outlineStyle: 'none',
    backgroundColor: 'transparent',
  },
  choice: { position: 'relative', display: 'inline-flex', alignItems: 'center', gap: spacing[2] },
  indicator: {
    width: spacing[4],
    height: spacing[4],
    borderRadius: radius.inner,
    borderWidth: layout.borderWidth,
    borderStyle: 'solid',
    borderColor: color.borderEmphasized,
  },
  hiddenInput: {
    position: 'absolute',
    opacity: 0,
    width: spacing[4],
    height: spacing[4],
    margin: spacing[0],
  },
})

/** One Tab stop, arrow keys between the buttons, and a letter jumps to a name. */
function People() {
  // Holds the index of the name focused last, starting at 0. Each button's onFocus sets it, so it
  // follows clicks, arrow keys and typed letters alike, and the typeahead reads it as its starting
  // point.
  const [current, setCurrent] = useState(0)
  const hint = useKeyboardHint()
  const focus = useListFocus<HTMLDivElement>({
    itemSelector: 'button',
    hasRovingTabIndex: true,
    orientation: 'horizontal',
  })
  // The labels and the buttons come from the same array in the same order, so a matched index fits
  // both: a match on "Brida" gives 3, which is the fourth button.
  const typeahead = useTypeahead({
    getItemLabels: () => PEOPLE,
    getCurrentIndex: () => current,
    // Counts the buttons in DOM order. The hint is rendered after the names, so nothing it
    // contains can shift their indexes. Focusing the button also runs its onFocus, which brings
    // current up to date.
    onMatch: (index) => focus.listRef.current?.querySelectorAll('button')[index]?.focus(),
  })
  return (
    <div
      ref={focus.listRef}
      role="toolbar"
      aria-label="People"
      onFocus={(event) => {
        // An element takes a single onFocus, so the hint and the roving Tab stop share this one.
        // Focus events bubble in React, which is why the toolbar sees those of its buttons.
        hint.onFocus(event)
        focus.handleFocus(event)
      }}
      onBlur={hint.onBlur}
      onKeyDown={(event) => {
        hint.onKeyDown(event)
        // The typeahead gets the key first, and the arrow key handler runs only when it reports
        // the key as not handled. One key press therefore can't be acted on by both.
        if (!typeahead.onKeyDown(event)) focus.handleKeyDown(event)
      }}
    >
      {PEOPLE.map((name, index) => (
        <Button key={name} variant="ghost" label={name} onFocus={() => setCurrent(index)} />
      ))}
      {hint.hintElement}
    </div>
  )
}

/**
 * The content is as wide as its buttons while the viewport stays at 280 px, so the count decides
 * whether there is anything to scroll. The label names the area and also numbers the buttons,
 * "Scene 1" to "Scene 8" for a count of 8.
 */
function Strip({ count, label }: { count: number; label: string }) {
  const { getViewportProps, getContentProps } = useScrollableArea({
    axis: 'inline',
    keyboardAccess: { owner: 'contentOrViewport', label },
    overscroll: 'contain',
  })
  return (
    <div {...getViewportProps({ xstyle: styles.viewport })}>
      <div {...getContentProps()} {...stylex.props(styles.wide)}>
        {Array.from({ length: count }, (_, index) => (
          <Button key={index} label={`${label} ${index + 1}`} />
        ))}
      </div>
    </div>
  )
}

/**
 * Takes label out and passes the remaining props to the status hook as its options. The hook's
 * describedBy goes on the input itself, so the status message belongs to the element that gets
 * focus.
 */
function Field({ label, ...options }: InputStatusIconOptions & { label: string }) {
  const containerRef = useRef<HTMLDivElement>(null)
  const inputRef = useRef<HTMLInputElement>(null)
  const container = useInputContainer({ containerRef, inputRef })
  const { statusIcon, describedBy } = useInputStatusIcon(options)
  return (
    // The keyboard uses the input.
    <div ref={containerRef} {...container} {...stylex.props(styles.field)}>
      <Text color="secondary" textWrap="nowrap">
        {label}
      </Text>
      <input
        ref={inputRef}
        aria-label={label}
        aria-describedby={describedBy}
        {...stylex.props(styles.input)}
      />
      {statusIcon}
    </div>
  )
}

/**
 * The real checkbox has an opacity of 0, so a focus ring on it could not be seen. The hook gets
 * the label's ref for the ring, while its focusProps sit on the input, where focus lands.
 */
function Choice() {
  const containerRef = useRef<HTMLLabelElement>(null)
  const { focusProps } = useIndicatorFocusRing(containerRef)
  return (
    <label ref={containerRef} {...stylex.props(styles.choice)}>
      <span data-testid="indicator" {...stylex.props(styles.indicator)} />
      <input type="checkbox" {...focusProps} {...stylex.props(styles.hiddenInput)} />
      Hidden checkbox
    </label>
  )
}

/**
 * The plain buttons before and after the first strip give the Tab key a stop on either side of it.
 */
export function Section() {
  return (
    <Stack gap={6} align="start">
      <Stack direction="horizontal" gap={4}>
        <Kbd keys="mod+K" />
        <Kbd keys="ctrl + alt + up" />
        <Kbd keys="shift+enter" />
      </Stack>
      <People />
      <Button label="Before" />
      <Strip count={8} label="Scene" />
      <Button label="After" />
      <Strip count={1} label="Single" />
      <Field label="Name" />
      <Field label="Goal" status={{ type: 'error', message: 'Write a number, such as 3000' }} />
      <Field
        label="Pen name"
        statusVariant="tooltip"
        status={{ type: 'warning', message: 'Another novel uses this name' }}
      />
      <Choice />
    </Stack>
  )
}
