/*
 * Shows the kit's button in a grid of five variants against six states, then in rows for sizes,
 * icons, links and a navigation rail. The looks under the pointer, pressed and focused are forced
 * through xstyle, so they stand still side by side without a mouse or keyboard, while disabled and
 * loading come from the button's own props. One table of labels feeds the grid, and the order of
 * its keys is the order of the columns. Two small components hold state of their own, because
 * their looks change with use.
 */
import * as stylex from '@stylexjs/stylex'
import { Ellipsis, House, PenLine, Plus, RotateCw, Trash2 } from 'lucide-react'
import { useState } from 'react'
import { Button, overlayStyles, Text, type ButtonVariant } from '../../kit/index.ts'
import { color, focus, layout, spacing } from '../../kit/tokens.stylex.ts'

export const title = 'Buttons'

/**
 * The satisfies clause checks every key against ButtonVariant but keeps the exact keys, so the
 * list below can name just these five. Partial lets other variants, such as link and navigation,
 * stay out of the grid; the rows under it show them.
 */
const LABELS = {
  primary: 'Continue writing',
  secondary: 'New novel',
  ghost: 'Cancel',
  destructive: 'Delete',
  'danger-muted': 'Remove',
} as const satisfies Partial<Record<ButtonVariant, string>>
/**
 * Object.keys is typed as string[], hence the cast. The keys come in the order they are written,
 * from primary to danger-muted.
 */
const VARIANTS = Object.keys(LABELS) as (keyof typeof LABELS)[]
/**
 * These two take the hover and press overlays meant for a coloured ground; the other three
 * variants take the plain ones.
 */
const FILLED: readonly ButtonVariant[] = ['primary', 'destructive']

/**
 * The grid has one column for the captions and five for the variants, so six cells make a row. A
 * sixth entry in LABELS needs a sixth repeated column, or the cells slip into the wrong rows. The
 * two rings differ in their colour alone.
 */
const styles = stylex.create({
  grid: {
    display: 'grid',
    gridTemplateColumns: 'auto repeat(5, max-content)',
    justifyContent: 'start',
    justifyItems: 'start',
    alignItems: 'center',
    gap: spacing[3],
    columnGap: spacing[4],
  },
  row: {
    display: 'flex',
    flexWrap: 'wrap',
    alignItems: 'center',
    gap: spacing[3],
    marginBlockStart: spacing[6],
  },
  ring: {
    outlineColor: focus.color,
    outlineOffset: focus.offset,
    outlineStyle: focus.style,
    outlineWidth: focus.width,
  },
  errorRing: {
    outlineColor: color.error,
    outlineOffset: focus.offset,
    outlineStyle: focus.style,
    outlineWidth: focus.width,
  },
  rail: {
    width: layout.navigationWidth,
    paddingBlock: spacing[3],
    paddingInlineStart: spacing[3],
    backgroundColor: color.backgroundBody,
  },
  narrow: { width: layout.navigationWidth },
})

/** A button that saves for as long as the author watches. */
function SavingButton() {
  // Counts finished saves: 0 shows "Save", and after the second one the label reads "Saved 2".
  const [saves, setSaves] = useState(0)
  return (
    <Button
      label={saves === 0 ? 'Save' : `Saved ${saves}`}
      clickAction={async () => {
        // Keeps the action's promise open for two seconds, long enough to see the button while it
        // waits.
        await new Promise((resolve) => setTimeout(resolve, 2000))
        // The updater counts from the latest state, not from the number this closure saw before
        // the wait.
        setSaves((count) => count + 1)
      }}
    />
  )
}

/**
 * The chevron, aria-expanded and the text below all derive from the same flag, so what is seen and
 * what is announced cannot disagree.
 */
function DisclosureButton() {
  const [isOpen, setOpen] = useState(false)
  return (
    <div {...stylex.props(styles.narrow)}>
      <Button
        variant="disclosure"
        size="sm"
        label="Chapters that wait"
        icon={isOpen ? 'chevronDown' : 'chevronRight'}
        endContent="3"
        aria-expanded={isOpen}
        onClick={() => setOpen(!isOpen)}
      />
      {isOpen && <Text type="supporting">The lighthouse, The letter, Low tide</Text>}
    </div>
  )
}

/**
 * The empty span fills the corner above the captions; without it the variant names would begin in
 * the first column. Each later row is a caption followed by one button per variant, in the order
 * of VARIANTS.
 */
export function Section() {
  return (
    <>
      <div {...stylex.props(styles.grid)}>
        <span />
        {VARIANTS.map((variant) => (
          <Text key={variant} type="supporting">
            {variant}
          </Text>
        ))}
        <Text type="supporting">at rest</Text>
        {VARIANTS.map((variant) => (
          <Button key={variant} variant={variant} label={LABELS[variant]} />
        ))}
        <Text type="supporting">under the pointer</Text>
        {VARIANTS.map((variant) => (
          <Button
            key={variant}
            variant={variant}
            label={LABELS[variant]}
            xstyle={FILLED.includes(variant) ? overlayStyles.hoveredOnColor : overlayStyles.hovered}
          />
        ))}
        <Text type="supporting">pressed</Text>
        {VARIANTS.map((variant) => (
          <Button
            key={variant}
            variant={variant}
            label={LABELS[variant]}
            xstyle={FILLED.includes(variant) ? overlayStyles.pressedOnColor : overlayStyles.pressed}
          />
        ))}
        <Text type="supporting">keyboard focus</Text>
        {VARIANTS.map((variant) => (
          <Button
            key={variant}
            variant={variant}
            label={LABELS[variant]}
            xstyle={variant === 'destructive' || variant === 'danger-muted' ? styles.errorRing : styles.ring}
          />
        ))}
        <Text type="supporting">disabled</Text>
        {VARIANTS.map((variant) => (
          <Button key={variant} variant={variant} label={LABELS[variant]} isDisabled />
        ))}
        <Text type="supporting">loading</Text>
        {VARIANTS.map((variant) => (
          <Button key={variant} variant={variant} label={LABELS[variant]} isLoading />
        ))}
      </div>

      <div {...stylex.props(styles.row)}>
        <Button size="sm" label="Small 28" />
        <Button label="Medium 32" />
        <Button size="lg" label="Large 40" />
        <Button variant="primary" icon={PenLine} label="Continue writing" size="lg" />
        <Button icon={<Plus />} label="New plotline" />
        <Button variant="ghost" isIconOnly icon={Ellipsis} label="More" tooltip="More" />
        <Button variant="ghost" isIconOnly size="sm" icon="close" label="Close" tooltip="Close" />
        <Button variant="icon-plain" isIconOnly icon={RotateCw} label="Read again" />
        <Button variant="danger-muted" isIconOnly icon={Trash2} label="Delete chapter" />
        <Button variant="secondary" label="Chapters" aria-pressed="true" endContent="12" />
      </div>

      <div {...stylex.props(styles.row)}>
        <Button variant="link" label="Show all" />
        <Button variant="link" label="User guide" href="https://example.com/" target="_blank" />
        <Button label="Open the sheet" href="#buttons" />
        <Button label="Closed for now" href="#buttons" isDisabled />
        <Button label="Copy for the platform" isDisabled tooltip="Choose a platform first" />
        <SavingButton />
      </div>

      <div {...stylex.props(styles.row)}>
        <nav aria-label="Rail" {...stylex.props(styles.rail)}>
          <Button variant="navigation" icon={House} label="Home" />
          <Button
            variant="navigation"
            icon={House}
            label="Under the pointer"
            xstyle={overlayStyles.hovered}
          />
          <Button variant="navigation" icon={House} label="Chosen" aria-current="page" />
          <Button variant="navigation" icon={House} label="A chapter whose name is longer than the rail" />
        </nav>
        <DisclosureButton />
      </div>
    </>
  )
}
