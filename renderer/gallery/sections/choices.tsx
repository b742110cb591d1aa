/*
 * Shows the kit's controls for choosing: checkboxes, radios, switches, sliders, segmented controls
 * and tabs. They take their value from an owner, so small wrappers here hold that value in state
 * and pass the rest of their props through. Some wrappers store a change at once; others wait two
 * seconds or refuse it, which shows how a control behaves while its owner has not yet agreed.
 * Section lays them all out with fixed starting values.
 */
import * as stylex from '@stylexjs/stylex'
import { BookOpen, PenLine, Sparkles } from 'lucide-react'
import { useState } from 'react'
import {
  CheckboxInput,
  CheckboxList,
  CheckboxListItem,
  RadioList,
  RadioListItem,
  SegmentedControl,
  SegmentedControlItem,
  Slider,
  Stack,
  Switch,
  Tab,
  TabList,
  type CheckboxInputProps,
  type RadioListProps,
  type SegmentedControlProps,
  type SwitchProps,
  type TabListProps,
} from '../../kit/index.ts'
import { spacing } from '../../kit/tokens.stylex.ts'

export const title = 'Choices'

/**
 * The minmax with a minimum of 0 lets the three columns stay equal even when a long label would
 * ask for more room.
 */
const styles = stylex.create({
  grid: {
    display: 'grid',
    gridTemplateColumns: 'repeat(3, minmax(0, 1fr))',
    gap: spacing[6],
    columnGap: spacing[10],
    alignItems: 'start',
  },
  wide: { width: 320 },
})

/** As long as the main process may take to store a setting. */
const storing = () => new Promise((resolve) => setTimeout(resolve, 2000))

/**
 * The value prop is just the starting value: it is taken out of the props, renamed and put into
 * state, so a later change of the prop would not reach the checkbox. The other wrappers that
 * rename value to initial work the same way.
 */
function Checkbox({ value: initial, ...props }: Omit<CheckboxInputProps, 'onChange'>) {
  const [value, setValue] = useState(initial)
  return <CheckboxInput {...props} value={value} onChange={setValue} />
}

/** Shows its new state while it is stored; "refuses" then leaves the owner's state as it was. */
function StoredCheckbox({ label, refuses = false }: { label: string; refuses?: boolean }) {
  // There is no onChange here, so the owner's state stays false for the whole wait and changes
  // only once the action is through.
  const [value, setValue] = useState(false)
  return (
    <CheckboxInput
      label={label}
      value={value}
      changeAction={async (checked) => {
        await storing()
        // A refusal throws nothing and sets nothing: after two seconds the action ends and value
        // is still false.
        if (!refuses) setValue(checked)
      }}
    />
  )
}

/** The owner stores the change itself and holds the action back. */
function HeldBack() {
  // Two handlers compete for this state: onChange stores the tick, while changeAction would reset
  // it to false. A tick that stays therefore shows that the action did not run.
  const [value, setValue] = useState(false)
  return (
    <CheckboxInput
      label="Held back"
      value={value}
      onChange={(checked, event) => {
        // Marks the event as prevented, which is the sign to hold the action back. The new state
        // is stored right here, since the action will not do it.
        event.preventDefault()
        setValue(checked)
      }}
      changeAction={() => setValue(false)}
    />
  )
}

/**
 * One array holds the values of all ticked items and starts with "mystery", which has to equal the
 * value of an item for that item to be ticked.
 */
function Genres() {
  const [values, setValues] = useState(['mystery'])
  return (
    <CheckboxList label="Genres" value={values} onChange={setValues}>
      <CheckboxListItem label="Mystery" value="mystery" />
      <CheckboxListItem label="Romance" value="romance" description="Only as a side plot" />
      <CheckboxListItem label="Western" value="western" isDisabled description="Not sold on this platform" />
    </CheckboxList>
  )
}

/**
 * An empty starting value matches none of the items, so the State list in Section begins with
 * nothing chosen.
 */
function Radios({ value: initial, ...props }: Omit<RadioListProps, 'onChange'>) {
  const [value, setValue] = useState(initial)
  return <RadioList {...props} value={value} onChange={setValue} />
}

/**
 * The type leaves out value and both handlers, because this wrapper sets them itself. Its switch
 * starts off.
 */
function StoredSwitch(props: Omit<SwitchProps, 'value' | 'onChange' | 'changeAction'>) {
  const [value, setValue] = useState(false)
  return (
    <Switch
      {...props}
      value={value}
      changeAction={async (checked) => {
        // The owner learns of the change after the two seconds, so until then the switch is given
        // its old value.
        await storing()
        setValue(checked)
      }}
    />
  )
}

/**
 * The counterpart of StoredSwitch: the owner takes the new value at once, without an action.
 */
function PlainSwitch({ value: initial, ...props }: Omit<SwitchProps, 'onChange'>) {
  const [value, setValue] = useState(initial)
  return <Switch {...props} value={value} onChange={setValue} />
}

/**
 * The starting value has to equal the value of one of the items passed as children, such as
 * "volumes", for a segment to begin as chosen.
 */
function Segments({ value: initial, ...props }: Omit<SegmentedControlProps, 'onChange'>) {
  const [value, setValue] = useState(initial)
  return <SegmentedControl {...props} value={value} onChange={setValue} />
}

/**
 * With the role "tablist" the tabs lead to a panel, so one is drawn below them. Without that role,
 * as in the Workspace list, no panel is drawn.
 */
function Tabs({ value: initial, ...props }: Omit<TabListProps, 'onChange'>) {
  // The panel's id is built from the chosen value, so "Writing" gives "panel-Writing", the panelId
  // of that tab. Values and panelIds in Section have to keep this pattern, or a tab points to an
  // element that does not exist. One panel exists at a time.
  const [value, setValue] = useState(initial)
  return (
    <div>
      <TabList {...props} value={value} onChange={setValue} />
      {props.role === 'tablist' && (
        <div id={`panel-${value}`} role="tabpanel" aria-label={value}>
          Settings: {value}
        </div>
      )}
    </div>
  )
}

/**
 * The value stays a plain number in state; formatValue adds the unit for display, so 62 becomes
 * "62 %".
 */
function Volume() {
  const [value, setValue] = useState(62)
  return (
    <Slider
      label="Reading speed"
      value={value}
      onChange={setValue}
      formatValue={(speed) => `${speed} %`}
      valueDisplay="tooltip"
    />
  )
}

function Span() {
  // A range is a pair of lower and upper value. The tuple type is spelled out because an array
  // literal would be inferred as number[], without its fixed length.
  const [value, setValue] = useState<readonly [number, number]>([20, 30])
  // Values count hundreds of words, so 25 carries the mark "2,500" and the starting range means
  // 2,000 to 3,000 words. One step of 5 has to stay between the thumbs, which is 500 words.
  return (
    <Slider
      isRange
      label="Words in a chapter"
      description="In hundreds"
      min={0}
      max={50}
      step={5}
      minStepsBetweenThumbs={1}
      value={value}
      onChange={setValue}
      marks={[
        { value: 0, label: 'none' },
        { value: 10 },
        { value: 25, label: '2,500' },
        { value: 50, label: '5,000' },
      ]}
    />
  )
}

/**
 * The state is fed by onChangeEnd, not onChange, so this slider shows how the control fares when
 * its owner hears of the end of a change alone.
 */
function Height() {
  const [value, setValue] = useState(0.3)
  return (
    <Slider
      label="Temperature"
      orientation="vertical"
      max={1}
      step={0.1}
      value={value}
      onChangeEnd={setValue}
      valueDisplay="tooltip"
      marks={[
        { value: 0, label: 'calm' },
        { value: 1, label: 'wild' },
      ]}
    />
  )
}

/**
 * Three segmented controls in Section share these elements. Elements are plain descriptions, so
 * each control still gets its own instances. The keys are needed because the items are passed as
 * an array.
 */
const views = [
  <SegmentedControlItem key="volumes" value="volumes" label="By volume" />,
  <SegmentedControlItem key="plotlines" value="plotlines" label="Plotlines" />,
  <SegmentedControlItem key="promises" value="promises" label="Promises" />,
]

/**
 * A bare value, as on the ticked checkbox, is short for true. The Tabs with an empty value match
 * no tab, so the Workspace list starts with none chosen.
 */
export function Section() {
  return (
    <Stack gap={8}>
      <div {...stylex.props(styles.grid)}>
        <Stack gap={3}>
          <Checkbox label="Not ticked" value={false} />
          <Checkbox label="Ticked" value />
          <Checkbox label="Some of them" value="indeterminate" />
          <Checkbox label="Disabled" value isDisabled />
          <Checkbox label="With a reason" value={false} isDisabled disabledMessage="Choose a model first" />
          <StoredCheckbox label="Stored" />
          <StoredCheckbox label="Refused" refuses />
          <HeldBack />
          <Checkbox label="Being stored" value={false} isLoading />
          <Checkbox label="Small" value size="sm" description="With a line below" />
          <Checkbox label="Large" value size="lg" />
          <Checkbox
            label="I have the rights"
            value={false}
            isRequired
            status={{ type: 'error', message: 'Needed before publishing' }}
          />
        </Stack>
        <Stack gap={6}>
          <Radios label="State" value="">
            <RadioListItem value="running" label="Appearing" description="A chapter every week" />
            <RadioListItem value="finished" label="Finished" />
            <RadioListItem value="paused" label="Paused" isDisabled />
            <RadioListItem value="dropped" label="Dropped" />
          </Radios>
          <Radios label="Paper" value="a5" orientation="horizontal">
            <RadioListItem value="a4" label="A4" />
            <RadioListItem value="a5" label="A5" />
          </Radios>
          <Radios label="Voice" value="calm" size="sm" isDisabled disabledMessage="Sign in to hear them">
            <RadioListItem value="calm" label="Calm" />
            <RadioListItem value="bright" label="Bright" />
          </Radios>
        </Stack>
        <Genres />
      </div>

      <div {...stylex.props(styles.grid)}>
        <Stack gap={3}>
          <PlainSwitch label="Off" value={false} />
          <PlainSwitch label="On" value />
          <PlainSwitch label="Locked" value isDisabled />
          <StoredSwitch label="Stored with care" />
          <PlainSwitch label="Storing" value isLoading />
          <PlainSwitch label="Small on" value size="sm" />
          <PlainSwitch label="Small off" value={false} size="sm" />
        </Stack>
        <Stack gap={6}>
          <PlainSwitch
            label="Phrasing hints"
            description="Marks repetition and stiff phrases in the text"
            labelTooltip="Only you see them"
            value
            labelPosition="start"
            labelSpacing="spread"
          />
          <PlainSwitch
            label="Check each finished chapter"
            description="Looks for contradictions"
            value={false}
            isDisabled
            disabledMessage="Choose a model for the assistant first"
            labelPosition="start"
            labelSpacing="spread"
          />
        </Stack>
        <Stack gap={6}>
          <Volume />
          <Span />
          <Slider label="Locked scale" value={40} isDisabled />
          <Height />
        </Stack>
      </div>

      <Stack gap={4} align="start">
        <Segments label="Outline" value="volumes">
          {views}
        </Segments>
        <Segments label="Small outline" value="volumes" size="sm">
          {views}
        </Segments>
        <Segments label="Locked outline" value="volumes" isDisabled disabledMessage="Write a chapter first">
          {views}
        </Segments>
        <Segments label="How to begin" value="ai" variant="underline">
          <SegmentedControlItem value="ai" label="With the assistant" icon={Sparkles} />
          <SegmentedControlItem value="manual" label="By hand" icon={PenLine} />
        </Segments>
        <Segments label="Look" value="read" layout="fill" xstyle={styles.wide}>
          <SegmentedControlItem value="read" label="Read" icon={BookOpen} isLabelHidden />
          <SegmentedControlItem value="write" label="Write" icon={PenLine} />
        </Segments>
      </Stack>

      <Tabs role="tablist" value="General" hasDivider aria-label="Settings">
        <Tab value="General" label="General" panelId="panel-General" />
        <Tab value="Writing" label="Writing" panelId="panel-Writing" />
        <Tab value="Assistant" label="Assistant" panelId="panel-Assistant" endContent="2" />
        <Tab value="Account" label="Account" panelId="panel-Account" aria-disabled />
      </Tabs>
      <Tabs value="" aria-label="Workspace">
        <Tab value="write" label="Write" icon={PenLine} href="#choices" />
        <Tab value="read" label="Read" icon={BookOpen} />
        <Tab value="closed" label="Closed" href="#closed" aria-disabled />
      </Tabs>
    </Stack>
  )
}
