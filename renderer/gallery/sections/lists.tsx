/*
 * Shows the kit's lists in their densities, markers and row kinds, and the bare Item in a listbox
 * beside them. ChoosableRows keeps the chosen chapter in state and derives the header and the
 * marked row from it, while ForwardingRow hands its row a ref to the checkbox inside it. The
 * remaining rows are fixed examples whose click handlers do nothing.
 */
import { ChevronRight, FileText, Lock } from 'lucide-react'
import { useRef, useState } from 'react'
import { Button, Icon, Item, List, ListItem, Stack, Text } from '../../kit/index.ts'

export const title = 'Lists'

/**
 * Each title is the React key, the label and the value compared for selection, so the titles have
 * to differ from each other.
 */
const CHAPTERS = ['The lighthouse', 'The letter', 'Low tide']

/**
 * The state starts with the first title, so one row is marked from the beginning. A click on "Low
 * tide" stores that title, which moves isSelected and aria-current to its row and changes the
 * header to "Chapters, Low tide".
 */
function ChoosableRows() {
  const [chosen, setChosen] = useState(CHAPTERS[0])
  return (
    <List header={<Text type="label">Chapters, {chosen}</Text>}>
      {CHAPTERS.map((chapter) => (
        <ListItem
          key={chapter}
          label={chapter}
          description="3,200 words"
          startContent={<Icon icon={FileText} color="secondary" />}
          endContent={
            <Button variant="ghost" size="sm" isIconOnly icon="moreHorizontal" label={`More on ${chapter}`} />
          }
          isSelected={chapter === chosen}
          aria-current={chapter === chosen ? 'page' : undefined}
          onClick={() => setChosen(chapter)}
        />
      ))}
    </List>
  )
}

/**
 * The same ref goes to the row and to the checkbox. The row needs it to find the control that a
 * click elsewhere on the row is meant for.
 */
function ForwardingRow() {
  const checkboxRef = useRef<HTMLInputElement>(null)
  return (
    <ListItem
      label="A click here reaches the checkbox"
      interactiveRef={checkboxRef}
      startContent={<input ref={checkboxRef} type="checkbox" aria-label="Weather report" />}
    />
  )
}

/**
 * The decimal list starts at 5, in step with the labels "Fifth" and "Sixth". Items in the listbox
 * take the option role because they stand in a plain Stack and not in a List.
 */
export function Section() {
  return (
    <Stack direction="horizontal" gap={10} wrap="wrap" align="start">
      <Stack width={300} gap={6}>
        <ChoosableRows />
        <List density="compact" aria-label="Account">
          <ListItem label="Settings" endContent={<Icon icon={ChevronRight} />} onClick={() => undefined} />
          <ListItem label="User guide" href="https://example.com/" target="_blank" />
          <ListItem label="Sign out" isDisabled onClick={() => undefined} />
          <ListItem
            label="Copy for the platform"
            description="Choose a platform first"
            startContent={<Icon icon={Lock} />}
            isDisabled
            onClick={() => undefined}
          />
        </List>
      </Stack>
      <Stack width={300} gap={6}>
        <List hasDividers density="spacious" aria-label="With dividers">
          <ListItem label="Draft" endContent="12" />
          <ListItem label="Finished" endContent="35" />
          <ForwardingRow />
        </List>
        <List listStyle="decimal" start={5} density="compact" aria-label="Numbered">
          <ListItem label="Fifth" />
          <ListItem label="Sixth, whose words go on and on until they need a second line of their own" />
        </List>
        <List listStyle="disc" density="compact" aria-label="Filled">
          <ListItem label="Disc" />
        </List>
        <List listStyle="circle" density="compact" aria-label="Open">
          <ListItem label="Circle" />
        </List>
      </Stack>
      <Stack width={240} role="listbox" aria-label="Point of view">
        <Item role="option" label="Unset" onClick={() => undefined} />
        <Item
          role="option"
          label="One person"
          isSelected
          endContent={<Icon icon="check" />}
          onClick={() => undefined}
        />
        <Item role="option" label="Several in turn" layout="inline" description="in volumes" isDisabled />
      </Stack>
    </Stack>
  )
}
