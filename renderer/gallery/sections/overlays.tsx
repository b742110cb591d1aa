/*
 * Collects the kit's floating layers and focus helpers: popovers, tooltips, dialogs, hand-built
 * layers, arrow key movement and announcements. Section arranges them in named groups, and the
 * examples that need state are small components of their own, so opening one doesn't render the
 * others again. Control mostly runs through an open flag that a button sets and the layer reports
 * back on through onOpenChange. Suggestions and Spotlight use the lower-level hooks instead, where
 * the hook holds the open state and returns the function that renders the layer. LongList,
 * Question and Speaker are shared pieces placed inside several of the layers.
 */
import * as stylex from '@stylexjs/stylex'
import { Bookmark, Feather, Info } from 'lucide-react'
import { useState, type ReactNode } from 'react'
import {
  Button,
  Dialog,
  DialogHeader,
  focusOutlineProps,
  Heading,
  Layout,
  LayoutContent,
  LayoutFooter,
  Popover,
  Text,
  Tooltip,
  useAnnounce,
  useKeepLayerOpenProps,
  useLayer,
  useLayerDismissal,
  useListFocus,
  usePopover,
  type DialogProps,
} from '../../kit/index.ts'
import { color, layout, radius, spacing } from '../../kit/tokens.stylex.ts'

export const title = 'Overlays and focus'

/**
 * Crossed with the alignments below, these four give 4 × 3 = 12 popovers. Both arrays are const so
 * that their items keep literal types, which the placement and alignment props can check.
 */
const PLACEMENTS = ['above', 'below', 'start', 'end'] as const
const ALIGNMENTS = ['start', 'center', 'end'] as const

/**
 * The tooltips cover different triggers: a button, bare text, a span and one held open by isOpen.
 * The span has a tabIndex of 0 because a span can't take focus by itself, and without focus the
 * keyboard could not reach its tooltip. The inline dialog is open for good, with no state and no
 * handler to close it.
 */
export function Section() {
  return (
    <div {...stylex.props(styles.column)}>
      <Group name="Popovers">
        <NestedPopovers />
        <ControlledPopover />
        <Popover
          label="Long list"
          placement="below"
          content={
            <div {...stylex.props(styles.body)}>
              <LongList />
            </div>
          }
        >
          <Button label="All chapters" />
        </Popover>
      </Group>
      <Group name="Layers">
        <Suggestions />
        <Spotlight />
      </Group>
      <Group name="Placements">
        {PLACEMENTS.flatMap((placement) =>
          ALIGNMENTS.map((alignment) => (
            <Popover
              key={`${placement} ${alignment}`}
              label={`${placement} ${alignment}`}
              placement={placement}
              alignment={alignment}
              width={200}
              content={<p {...stylex.props(styles.body)}>The lamp had been out for seven years.</p>}
            >
              <Button size="sm" variant="ghost" label={`${placement} ${alignment}`} />
            </Popover>
          )),
        )}
      </Group>
      <Group name="Tooltips">
        <Tooltip content="Written on 30 December, 1,860 words">
          <Button icon={Feather} label="Today" />
        </Tooltip>
        <Tooltip content="Two chapters wait for this promise to be kept." placement="below">
          foreshadowing
        </Tooltip>
        <p>
          <Text>In the middle of a sentence, </Text>
          <Tooltip content="A harbour town in the north">
            <span tabIndex={0} {...focusOutlineProps.focusVisible()}>
              Heron Bay
            </span>
          </Tooltip>
          <Text> has one too.</Text>
        </p>
        <Tooltip content="Shown without being asked" isOpen placement="end">
          <Button label="Held open" variant="ghost" />
        </Tooltip>
      </Group>
      <Group name="Dialogs">
        <DialogExample label="Notice" purpose="info" />
        <DialogExample label="Form" purpose="form" />
        <DialogExample label="Required" purpose="required" />
        <TitledDialog />
      </Group>
      <Dialog isOpen isInline aria-label="In the page" width={400}>
        <Question />
      </Dialog>
      <Group name="Arrow keys">
        <ViewChoice />
      </Group>
      <Group name="Spoken messages">
        <Speaker />
      </Group>
    </div>
  )
}

/**
 * Shows the name as text and repeats it as the aria-label, so that the group has a name for
 * assistive technology as well.
 */
function Group({ name, children }: { name: string; children: ReactNode }) {
  return (
    <div role="group" aria-label={name}>
      <Text type="supporting" color="secondary">
        {name}
      </Text>
      <div {...stylex.props(styles.row)}>{children}</div>
    </div>
  )
}

/**
 * Stacks layers on each other: the "Volume" popover sits in the content of the "Chapter" popover,
 * and "Rename" opens a dialog from there. The chapter title is an uncontrolled input, so what is
 * typed into it is kept by the DOM and not by this component.
 */
function NestedPopovers() {
  // Kept outside the popover, with the dialog as the popover's sibling. If the popover closes and
  // removes its content, the dialog and its state are still there.
  const [isRenaming, setIsRenaming] = useState(false)
  return (
    <>
      <Popover
        label="Chapter"
        placement="below"
        alignment="start"
        width={260}
        content={
          <div {...stylex.props(styles.body, styles.form)}>
            <input
              aria-label="Chapter title"
              defaultValue="The empty letterbox"
              {...stylex.props(styles.input)}
            />
            <Popover
              label="Volume"
              placement="end"
              content={
                <div {...stylex.props(styles.body)}>
                  <Button label="First volume" />
                </div>
              }
            >
              <Button label="Move to volume" />
            </Popover>
            <Button label="Rename" variant="primary" onClick={() => setIsRenaming(true)} />
          </div>
        }
      >
        <Button label="Edit chapter" />
      </Popover>
      <Dialog isOpen={isRenaming} onOpenChange={setIsRenaming} aria-label="Rename chapter">
        <Button label="Done" variant="primary" onClick={() => setIsRenaming(false)} />
      </Dialog>
    </>
  )
}

/**
 * The flag is held here because the button needs it too: aria-pressed shows whether the popover is
 * open. Every change the popover makes has to come back through onOpenChange, or the two would
 * disagree.
 */
function ControlledPopover() {
  const [isOpen, setIsOpen] = useState(false)
  return (
    <Popover
      label="Bookmarks"
      isOpen={isOpen}
      onOpenChange={setIsOpen}
      placement="below"
      width={220}
      content={<p {...stylex.props(styles.body)}>No bookmarks yet.</p>}
    >
      <Button icon={Bookmark} isIconOnly label="Bookmarks" tooltip="Bookmarks" aria-pressed={isOpen} />
    </Popover>
  )
}

/** A list that follows an input: focus stays with the text, and the button beside it does not close the list. */
function Suggestions() {
  // The input is controlled by this text, which is also why "Clear" can empty it from outside. The
  // text doesn't filter the list: its single entry is the same whatever is typed.
  const [text, setText] = useState('')
  // The options turn off what would take focus from the input: no modal layer, no automatic focus
  // and no close button. The popover's own role is none, while the input carries the combobox role
  // itself.
  const { triggerRef, triggerProps, show, isOpen, id, render } = usePopover({
    role: 'none',
    isModal: false,
    hasAutoFocus: false,
    hasCloseButton: false,
  })
  // Ties the "Clear" button to this layer by its id and open state. Without these props a press on
  // the button would count as one outside the list.
  const keepOpen = useKeepLayerOpenProps(id, isOpen)
  return (
    <>
      <input
        ref={triggerRef}
        role="combobox"
        aria-label="Place"
        value={text}
        onFocus={() => show()}
        onChange={(event) => {
          // The text is stored first and the list shown after it. Focus alone would not be enough:
          // if the list was dismissed while the input kept focus, no new focus event comes, and
          // typing is what brings it back.
          setText(event.target.value)
          show()
        }}
        {...triggerProps}
        {...stylex.props(styles.input)}
      />
      <Button label="Clear" variant="ghost" onClick={() => setText('')} {...keepOpen} />
      {render(<p {...stylex.props(styles.body)}>Heron Bay</p>, { placement: 'below', alignment: 'start' })}
    </>
  )
}

/**
 * Builds a full-window layer from the bare hook. It is placed at x 0 and y 0 and the scrim
 * measures 100vw by 100vh, so together they cover the window from its top left corner.
 */
function Spotlight() {
  const { show, hide, isOpen, render } = useLayer({ mode: 'fixed' })
  // Dismissal is a separate hook that has to be connected by hand. Hooks must run on every render,
  // so it is called even while the layer is closed and isActive switches it on and off.
  useLayerDismissal({ isActive: isOpen, onDismiss: hide })
  return (
    <>
      <Button label="Spotlight" onClick={show} />
      {render(<div {...stylex.props(styles.scrim)}>Escape puts the light out.</div>, { x: 0, y: 0 })}
    </>
  )
}

/**
 * Sixty entries, enough to exceed the height of the titled dialog and to test a tall popover. The
 * index can be the key because the entries never change their order.
 */
function LongList() {
  return (
    <ol>
      {Array.from({ length: 60 }, (_, index) => (
        <li key={index}>Chapter {index + 1}</li>
      ))}
    </ol>
  )
}

/**
 * The same dialog for each purpose, so that only the purpose makes a difference when it is
 * dismissed. The label names the opening button and the dialog. The content nests a popover with a
 * tooltip on its button and a spoken message, to try these from within a dialog.
 */
function DialogExample({ label, purpose }: { label: string; purpose: DialogProps['purpose'] }) {
  const [isOpen, setIsOpen] = useState(false)
  // Used by both answers, since neither does more than close the dialog. The data-autofocus mark
  // is on "Keep it", so the destructive button isn't the one marked for first focus. The empty
  // span before them grows to take the spare width of the row and pushes both to its end.
  const close = () => setIsOpen(false)
  return (
    <>
      <Button label={label} onClick={() => setIsOpen(true)} />
      <Dialog isOpen={isOpen} onOpenChange={setIsOpen} purpose={purpose} aria-label={label} width={400}>
        <Question>
          <Popover label="Reason" content={<p {...stylex.props(styles.body)}>It was never read.</p>}>
            <Button icon={Info} isIconOnly label="Reason" variant="ghost" tooltip="Why is this asked?" />
          </Popover>
          <Speaker />
          <span {...stylex.props(styles.spring)} />
          <Button label="Keep it" variant="ghost" onClick={close} data-autofocus />
          <Button label="Delete chapter" variant="destructive" onClick={close} />
        </Question>
      </Dialog>
    </>
  )
}

/**
 * The height is limited to 60dvh and the list is longer than that on common windows, so the
 * content has to scroll between header and footer. The header takes the setter directly because it
 * reports the new open state, while the footer button simply sets false.
 */
function TitledDialog() {
  const [isOpen, setIsOpen] = useState(false)
  return (
    <>
      <Button label="With a title" onClick={() => setIsOpen(true)} />
      <Dialog isOpen={isOpen} onOpenChange={setIsOpen} width={layout.dialogWidthMd} maxHeight="60dvh">
        <Layout
          header={
            <DialogHeader title="Older versions" subtitle="The empty letterbox" onOpenChange={setIsOpen} />
          }
          content={
            <LayoutContent>
              <LongList />
            </LayoutContent>
          }
          footer={
            <LayoutFooter hasDivider>
              <Button label="Restore" variant="primary" onClick={() => setIsOpen(false)} />
            </LayoutFooter>
          }
        />
      </Dialog>
    </>
  )
}

/**
 * The row for actions is rendered only when there are children. Without this test the inline
 * dialog, which passes none, would get an empty row with its top margin.
 */
function Question({ children }: { children?: ReactNode }) {
  return (
    <>
      <Heading level={3}>Delete this chapter?</Heading>
      <Text color="secondary">The empty letterbox goes to the trash and can be found there for 30 days.</Text>
      {children && <div {...stylex.props(styles.row, styles.actions)}>{children}</div>}
    </>
  )
}

/**
 * Each name is the key, the text and the compared value of its button, so the names have to
 * differ. The initial choice in ViewChoice has to be one of them, or no radio would be checked.
 */
const VIEWS = ['Outline', 'Plotlines', 'Promises'] as const

/**
 * Focus and choice are separate here: the hook moves focus along the buttons, and chosen changes
 * in a button's onClick. The chosen style and aria-checked come from the same comparison, so what
 * is seen and what is announced agree.
 */
function ViewChoice() {
  const [chosen, setChosen] = useState<string>('Plotlines')
  // The selector has to match the role set on the buttons below, since that is how the hook finds
  // its items. Both handlers sit on the group and receive the events that bubble up from the
  // buttons.
  const { listRef, handleKeyDown, handleFocus } = useListFocus<HTMLDivElement>({
    itemSelector: '[role="radio"]',
    hasRovingTabIndex: true,
    wrap: true,
    orientation: 'horizontal',
  })
  return (
    <div
      ref={listRef}
      role="radiogroup"
      aria-label="View"
      onKeyDown={handleKeyDown}
      onFocus={handleFocus}
      {...stylex.props(styles.row)}
    >
      {VIEWS.map((view) => (
        <button
          key={view}
          role="radio"
          aria-checked={view === chosen}
          onClick={() => setChosen(view)}
          {...focusOutlineProps.focusVisible(styles.choice, view === chosen && styles.chosen)}
        >
          {view}
        </button>
      ))}
    </div>
  )
}

/**
 * Nothing visible changes on a click; the text goes to the announcer with polite urgency. It is
 * also placed in the dialogs, where a message has to be heard while a layer is open.
 */
function Speaker() {
  const announce = useAnnounce()
  return <Button label="Say it" variant="ghost" onClick={() => announce('Chapter saved', 'polite')} />
}

/**
 * The components above read this only while rendering, after the module has run, so the order is
 * no problem. Where two styles are combined, the later one wins: a row with actions takes the gap
 * and top margin of actions and keeps the flex settings of row.
 */
const styles = stylex.create({
  column: { display: 'grid', gap: spacing[8], justifyItems: 'start' },
  row: {
    alignItems: 'center',
    display: 'flex',
    flexWrap: 'wrap',
    gap: spacing[3],
    marginBlockStart: spacing[2],
  },
  body: { padding: spacing[4] },
  form: { display: 'flex', flexWrap: 'wrap', gap: spacing[3] },
  actions: { gap: spacing[2], marginBlockStart: spacing[6] },
  spring: { flexGrow: 1 },
  input: {
    backgroundColor: color.backgroundSurface,
    borderColor: color.borderEmphasized,
    borderRadius: radius.element,
    borderStyle: 'solid',
    borderWidth: layout.borderWidth,
    height: spacing[8],
    paddingInline: spacing[2],
  },
  scrim: {
    alignItems: 'center',
    backgroundColor: layout.overlayScrim,
    color: color.onDark,
    display: 'flex',
    height: '100vh',
    justifyContent: 'center',
    width: '100vw',
  },
  choice: { borderRadius: radius.element, paddingBlock: spacing[1], paddingInline: spacing[3] },
  chosen: { backgroundColor: color.neutral },
})
