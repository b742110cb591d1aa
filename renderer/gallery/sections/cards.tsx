/*
 * Shows clickable cards in their variants and, under them, a command palette inside an inline
 * dialog. The palette owns the search text and the highlighted row and hands both to the kit's
 * input through a context; the list is filtered from the same state, so input and options stay in
 * step. The commands are samples: choosing one does nothing here.
 */
import * as stylex from '@stylexjs/stylex'
import { ArrowDown, ArrowUp, FilePlus, SeparatorHorizontal } from 'lucide-react'
import { useMemo, useState, type KeyboardEvent } from 'react'
import {
  Button,
  ClickableCard,
  CommandPaletteContext,
  CommandPaletteInput,
  Dialog,
  Icon,
  Item,
  Kbd,
  overlayStyles,
  Text,
} from '../../kit/index.ts'
import { spacing } from '../../kit/tokens.stylex.ts'

export const title = 'Cards and the command palette'

/**
 * An entry has either keys or a reason. A reason disables the command and takes the place of the
 * shortcut at the end of its row.
 */
const COMMANDS = [
  { label: 'New chapter', icon: FilePlus, keys: 'mod+n' },
  { label: 'Chapter before', icon: ArrowUp, keys: 'mod+alt+up' },
  { label: 'Chapter after', icon: ArrowDown, keys: 'mod+alt+down' },
  { label: 'Insert a divider', icon: SeparatorHorizontal, reason: 'Open a chapter first' },
]

export function Section() {
  // Makes the first card's clicks visible, so a click on the button inside it can be told from one
  // on the card.
  const [opened, setOpened] = useState(0)
  return (
    <div {...stylex.props(styles.column)}>
      <div {...stylex.props(styles.row)}>
        <ClickableCard
          label="Open the novel"
          padding={4}
          width={240}
          onClick={() => setOpened((times) => times + 1)}
        >
          <Text>The tide brings letters</Text>
          <Text type="supporting" display="block">
            Opened {opened} times
          </Text>
          <Button label="Details" size="sm" variant="ghost" />
        </ClickableCard>
        <ClickableCard label="Read the guide" href="#guide" padding={4} width={240}>
          <Text>A card that is a link</Text>
        </ClickableCard>
        <ClickableCard label="Transparent" variant="transparent" padding={4} width={240}>
          <Text>Without a border</Text>
        </ClickableCard>
        <ClickableCard label="Unavailable" isDisabled padding={4} width={240}>
          Nothing to open yet
        </ClickableCard>
      </div>
      <Dialog isOpen isInline aria-label="Commands" width={520} padding={0}>
        <Palette />
      </Dialog>
    </div>
  )
}

function Palette() {
  const [search, setSearch] = useState('')
  const [highlightedIndex, setHighlightedIndex] = useState(0)
  // The search ignores case and matches anywhere in the label: "chapter" finds the first three
  // commands, and an empty search finds all four.
  const found = COMMANDS.filter(({ label }) => label.toLowerCase().includes(search.toLowerCase()))
  // This is -1 when nothing is found, which the clamps below have to allow for.
  const last = found.length - 1
  // The stored index can outlive a longer list, so it is clamped on reading: with 3 stored and one
  // match left, last is 0 and row 0 is highlighted. With no match the index is -1, which no row
  // has.
  const palette = useMemo(
    () => ({
      search,
      setSearch,
      isOpen: true,
      listId: 'gallery-commands',
      highlightedIndex: Math.min(highlightedIndex, last),
      // Input and rows must build the same id for an index, so both take it from here.
      getItemId: (index: number) => `gallery-commands-${index}`,
      isBusy: search.endsWith(' '),
      onKeyDown: (event: KeyboardEvent) => {
        // Other keys give a step of 0, so they keep their default action and at most pull the
        // stored index back into range.
        const step = event.key === 'ArrowDown' ? 1 : event.key === 'ArrowUp' ? -1 : 0
        if (step) event.preventDefault()
        // The inner clamp stops at the first row and the outer at the last, without wrapping: from
        // 2 of 0 to 2, ArrowDown stays at 2. Raising last to at least 0 keeps -1 out of the state
        // when the list is empty.
        setHighlightedIndex((index) => Math.min(Math.max(index + step, 0), Math.max(last, 0)))
      },
    }),
    [search, highlightedIndex, last],
  )
  return (
    <CommandPaletteContext value={palette}>
      <CommandPaletteInput />
      <div id={palette.listId} role="listbox" aria-label="Commands" {...stylex.props(styles.commands)}>
        {found.map(({ label, icon, keys, reason }, index) => (
          <Item
            key={label}
            id={palette.getItemId(index)}
            role="option"
            label={label}
            startContent={<Icon icon={icon} color="secondary" />}
            endContent={keys ? <Kbd keys={keys} /> : <Text type="supporting">{reason}</Text>}
            aria-selected={index === palette.highlightedIndex}
            xstyle={index === palette.highlightedIndex && overlayStyles.hovered}
            isDisabled={reason !== undefined}
          />
        ))}
      </div>
    </CommandPaletteContext>
  )
}

const styles = stylex.create({
  column: { display: 'grid', gap: spacing[8], justifyItems: 'start' },
  row: { display: 'flex', flexWrap: 'wrap', gap: spacing[4] },
  commands: { padding: spacing[1] },
})
