/*
 * Shows bottom sheets in two ways: alone, each with its own open state, and in a switcher, where
 * one state value names the sheet on view. SheetExample pairs a button with a single sheet, while
 * Switcher moves between three sheets by id. The sheets' contents come from the small components
 * lower down, and Body gives them a common heading and padding. Only the snapped height travels
 * back up to Section, which prints it as a status line.
 */
import * as stylex from '@stylexjs/stylex'
import { useRef, useState, type ReactNode } from 'react'
import {
  BottomSheet,
  BottomSheetSwitcher,
  Button,
  Heading,
  List,
  ListItem,
  Selector,
  Text,
  TextArea,
  TextInput,
  type BottomSheetProps,
} from '../../kit/index.ts'
import { spacing } from '../../kit/tokens.stylex.ts'

export const title = 'Bottom sheets'

/**
 * The strings serve as both label and React key in ChapterList, so they have to stay distinct.
 */
const CHAPTERS = Array.from({ length: 40 }, (_, index) => `Chapter ${index + 1}`)

/** In the application only a hand-sized window has them. */
export function Section() {
  // Written only by onSnap of the "Chapters" sheet, which rounds the height first: 119.6 becomes
  // "120 px". The text stays after the sheet closes, until the next snap replaces it.
  const [seen, setSeen] = useState('nothing yet')
  return (
    <div {...stylex.props(styles.column)}>
      <Row name="Alone">
        <SheetExample
          label="Chapters"
          snapPoints={[0.6, '120px']}
          onSnap={(height) => setSeen(`${Math.round(height)} px`)}
        >
          <ChapterList />
        </SheetExample>
        <SheetExample label="Note" height="hug">
          <Text>The lamp had been out for seven years.</Text>
        </SheetExample>
        <SheetExample label="New place" height="hug" purpose="form">
          <PlaceForm />
        </SheetExample>
      </Row>
      <Row name="One after another">
        <Switcher label="Over the page" />
        <Switcher label="Beside the page" hasScrim={false} />
      </Row>
      <Text type="supporting" role="status">
        Left at: {seen}
      </Text>
    </div>
  )
}

/**
 * Owns the open state, which is why the props type leaves out isOpen and onOpenChange. The button
 * sets it to true, and the sheet reports its own changes through the setter. One label names the
 * button, the sheet and the heading inside it.
 */
function SheetExample({ label, children, ...sheet }: Omit<BottomSheetProps, 'isOpen' | 'onOpenChange'>) {
  const [isOpen, setIsOpen] = useState(false)
  return (
    <>
      <Button label={label} onClick={() => setIsOpen(true)} />
      <BottomSheet {...sheet} label={label} isOpen={isOpen} onOpenChange={setIsOpen}>
        <Body title={label}>{children}</Body>
      </BottomSheet>
    </>
  )
}

/**
 * One string decides which sheet shows, so two can't be active at once, and null means none. The
 * strings given to setSheet must match the sheetId values: 'places' leads to 'place' or 'new',
 * 'place' leads back to 'places', and "Keep it" sets null.
 */
function Switcher({ label, hasScrim }: { label: string; hasScrim?: boolean }) {
  const [sheet, setSheet] = useState<string | null>(null)
  // Given to the three sheets alike as the place for focus to end up. The buttons and list items
  // that switch sheets sit inside a sheet themselves, whereas this button stays on the page
  // throughout.
  const triggerRef = useRef<HTMLElement>(null)
  return (
    <>
      <Button ref={triggerRef} label={label} onClick={() => setSheet('places')} />
      <BottomSheetSwitcher activeSheet={sheet} onActiveSheetChange={setSheet} hasScrim={hasScrim}>
        <BottomSheet sheetId="places" label="Places" height="hug" finalFocusRef={triggerRef}>
          <Body title="Places">
            <List>
              {['Heron Bay', 'The lighthouse', 'The old school', 'Low harbour'].map((place) => (
                <ListItem key={place} label={place} onClick={() => setSheet('place')} />
              ))}
            </List>
            <Button label="New place" onClick={() => setSheet('new')} />
          </Body>
        </BottomSheet>
        <BottomSheet sheetId="place" label="Place" height="hug" finalFocusRef={triggerRef}>
          <Body title="Place">
            <Text>A harbour town in the north.</Text>
            <Button label="All places" onClick={() => setSheet('places')} />
          </Body>
        </BottomSheet>
        <BottomSheet sheetId="new" label="New place" purpose="form" finalFocusRef={triggerRef}>
          <Body title="New place">
            <PlaceForm />
            <Button label="Keep it" variant="primary" onClick={() => setSheet(null)} />
          </Body>
        </BottomSheet>
      </BottomSheetSwitcher>
    </>
  )
}

/**
 * Forty rows give the snapping sheet content to scroll. The click handler does nothing, so
 * choosing a chapter leaves the sheet and the state as they are.
 */
function ChapterList() {
  return (
    <List>
      {CHAPTERS.map((chapter) => (
        <ListItem key={chapter} label={chapter} onClick={() => undefined} />
      ))}
    </List>
  )
}

/**
 * Keeps its three values to itself and hands none to the parent, so each place that renders it has
 * an independent form. The starting kind, 'Town', has to be one of the options listed below.
 */
function PlaceForm() {
  const [name, setName] = useState('')
  const [kind, setKind] = useState('Town')
  const [history, setHistory] = useState('')
  return (
    <>
      <TextInput label="Name" value={name} onChange={setName} />
      <Selector
        label="Kind"
        options={['Town', 'Building', 'Landscape']}
        value={kind}
        onChange={setKind}
        presentation="bottom-sheet"
      />
      <TextArea label="History" value={history} onChange={setHistory} />
    </>
  )
}

/**
 * The title prop is renamed on the way in because this module already exports a constant called
 * title.
 */
function Body({ title: heading, children }: { title: string; children: ReactNode }) {
  return (
    <div {...stylex.props(styles.body)}>
      <Heading level={3}>{heading}</Heading>
      {children}
    </div>
  )
}

/**
 * The name appears as visible text and again as the group's aria-label, since the text isn't
 * otherwise tied to the group.
 */
function Row({ name, children }: { name: string; children: ReactNode }) {
  return (
    <div role="group" aria-label={name}>
      <Text type="supporting">{name}</Text>
      <div {...stylex.props(styles.row)}>{children}</div>
    </div>
  )
}

const styles = stylex.create({
  column: { display: 'grid', gap: spacing[8], justifyItems: 'start' },
  row: { display: 'flex', flexWrap: 'wrap', gap: spacing[3], marginBlockStart: spacing[2] },
  body: { display: 'grid', gap: spacing[4], padding: spacing[4] },
})
