/*
 * Shows the kit's text, number and area inputs in their sizes, states and groupings, and inside a
 * form. The inputs are controlled, so small wrappers keep what is typed and pass the remaining
 * props on. A few owners do more with a change: they save it late, refuse it, rewrite it or
 * collect it in a list. Section arranges all of them in grids and starts each with a fixed text or
 * number.
 */
import * as stylex from '@stylexjs/stylex'
import { useState } from 'react'
import {
  Button,
  CheckboxInput,
  FormLayoutContext,
  InputGroup,
  InputGroupText,
  NumberInput,
  Stack,
  Text,
  TextArea,
  TextInput,
  Token,
  type NumberInputProps,
  type TextAreaProps,
  type TextInputProps,
} from '../../kit/index.ts'
import { spacing } from '../../kit/tokens.stylex.ts'

export const title = 'Fields and inputs'

const styles = stylex.create({
  grid: {
    display: 'grid',
    gridTemplateColumns: 'repeat(3, minmax(0, 1fr))',
    gap: spacing[4],
    alignItems: 'start',
  },
})

/**
 * The wrapper owns value and onChange, so callers may not pass them; they give text instead, which
 * is the starting value.
 */
type SampleProps = Omit<TextInputProps, 'value' | 'onChange'> & { text?: string }

/** An input that keeps what is typed into it. */
function Sample({ text = '', ...props }: SampleProps) {
  // The default of an empty string matters: with undefined the input would have no value to be
  // controlled by.
  const [value, setValue] = useState(text)
  return <TextInput {...props} value={value} onChange={setValue} />
}

/**
 * Null stands for an empty field, which is not the same as 0. The Price sample starts that way
 * because it passes no number.
 */
function NumberSample({
  number = null,
  ...props
}: Omit<NumberInputProps, 'value'> & { number?: number | null }) {
  const [value, setValue] = useState(number)
  return <NumberInput {...props} value={value} onChange={setValue} />
}

/**
 * The same arrangement as Sample, for several lines of text.
 */
function AreaSample({ text = '', ...props }: Omit<TextAreaProps, 'value' | 'onChange'> & { text?: string }) {
  const [value, setValue] = useState(text)
  return <TextArea {...props} value={value} onChange={setValue} />
}

/** Saves for as long as the author watches; what begins with "no" is refused. */
function SavingArea() {
  // This is the last text that was accepted. With no onChange, the area gets a new value only when
  // the action below stores one.
  const [saved, setSaved] = useState('Kept as it is typed')
  return (
    <TextArea
      label="Note"
      description="Saved with every change"
      value={saved}
      changeAction={async (text) => {
        // A short wait stands between typing and storing, so the area's state while it saves can
        // be seen.
        await new Promise((resolve) => setTimeout(resolve, 400))
        // The check is on the first two letters and minds the case: "north" is refused as well,
        // while "No" is stored. A refusal leaves saved as it was and reports no error.
        if (!text.startsWith('no')) setSaved(text)
      }}
    />
  )
}

/** Tokens and an input in one frame; Enter adds what was typed. */
function Aliases() {
  // The names are also the keys of the tokens, and removing a token filters by name, not by
  // position.
  const [names, setNames] = useState(['Keeper', 'Old Lin'])
  // The text being typed is kept apart from the names, so it becomes a token only on Enter.
  const [text, setText] = useState('')
  return (
    <InputGroup label="Aliases" isWrapping>
      {names.map((name) => (
        <Token
          key={name}
          label={name}
          onRemove={() => setNames((all) => all.filter((other) => other !== name))}
        />
      ))}
      <TextInput
        label="New alias"
        placeholder="Add a name"
        value={text}
        onChange={setText}
        onKeyDown={(event) => {
          // While an input method is composing, Enter confirms the characters being written, as
          // with Chinese, and must not add half a name. An empty text adds nothing.
          if (event.key !== 'Enter' || event.nativeEvent.isComposing || text === '') return
          // The name is appended, so tokens stay in the order they were entered, and the input is
          // then emptied for the next one.
          setNames((all) => [...all, text])
          setText('')
        }}
      />
    </InputGroup>
  )
}

/** An owner with a mind of its own: whatever is typed, it keeps capitals. */
function CallSign() {
  // What is stored differs from what was typed: after "ab" the state is "AB", and the input has to
  // show the owner's version.
  const [value, setValue] = useState('')
  return <TextInput label="Call sign" value={value} onChange={(text) => setValue(text.toUpperCase())} />
}

/** Counts how often it was sent, and shows what the browser sent with it. */
function Form() {
  // One entry is kept for each submission, so the length of the list is the number of times the
  // form was sent.
  const [sent, setSent] = useState<string[]>([])
  const [title, setTitle] = useState('')
  // The type is spelled out because from 2000 alone it would be inferred as number, and a cleared
  // field needs null.
  const [goal, setGoal] = useState<number | null>(2000)
  return (
    <form
      aria-label="New novel"
      onSubmit={(event) => {
        // Without this the browser would send the form and load the page anew, losing the count.
        event.preventDefault()
        // The values are read from the form element, not from the state above, so they show what
        // the named controls really contribute. FormData may also hold files, which the filter
        // drops. Reading happens before the state update because currentTarget is set just while
        // the event is being handled.
        const values = [...new FormData(event.currentTarget).values()].filter(
          (value) => typeof value === 'string',
        )
        // The values of one submission are joined by spaces into a single entry, and the text
        // beside the button separates entries by commas.
        setSent((all) => [...all, values.join(' ')])
      }}
    >
      <Stack gap={3}>
        <TextInput label="Novel" name="title" value={title} onChange={setTitle} />
        <NumberInput
          label="Words a day"
          name="goal"
          value={goal}
          onChange={setGoal}
          min={100}
          step={100}
          isIntegerOnly
        />
        <TextInput
          label="Platform"
          name="platform"
          value="Tidewater"
          isDisabled
          disabledMessage="Publish the novel first"
        />
        <CheckboxInput label="Public" htmlName="public" value isDisabled disabledMessage="Publish it first" />
        <Stack direction="horizontal" gap={3} align="center">
          <Button type="submit" variant="primary" label="Create" />
          <Text data-testid="sent">{`Sent ${sent.length}: ${sent.join(', ')}`}</Text>
        </Stack>
      </Stack>
    </form>
  )
}

/**
 * The layout context wraps the Genre and Subtitle samples alone, so horizontal labels and the
 * default of required do not reach the form beside them or the grids above.
 */
export function Section() {
  return (
    <Stack gap={8}>
      <div {...stylex.props(styles.grid)}>
        <Sample label="Title" text="潮间带来信" isRequired />
        <Sample label="Pen name" placeholder="Not filled in yet" isOptional />
        <Sample label="Search" text="灯塔" startIcon="search" hasClear />
        <Sample
          label="Daily goal"
          text="three thousand"
          status={{ type: 'error', message: 'Write a number, such as 3000' }}
        />
        <Sample
          label="Author account"
          text="lin@example.com"
          isDisabled
          description="Decided by how you sign in; it cannot be changed here"
        />
        <Sample label="Device" text="Desk" isReadOnly labelTooltip="The name that other devices show" />
        <Sample
          label="Address"
          text="lighthouse"
          status={{ type: 'warning', message: 'Another novel uses this address' }}
          statusVariant="attached"
        />
        <Sample
          label="Alias"
          text="Ada"
          status={{ type: 'success', message: 'This alias is free' }}
          statusVariant="tooltip"
        />
        <Sample label="Wrong without words" text="?" status={{ type: 'error' }} />
        <Sample label="Locked" text="First draft" isDisabled disabledMessage="Open the chapter first" />
        <CallSign />
        <Sample label="Motto" maxLength={5} />
        <Sample label="Small" size="sm" text="28" />
        <Sample label="Large" size="lg" text="40" />
      </div>
      <div {...stylex.props(styles.grid)}>
        <InputGroup label="Find in the novel" description="Words of the author">
          <Sample label="Words" startIcon="search" text="灯" hasClear />
          <InputGroupText>3 of 12</InputGroupText>
        </InputGroup>
        <Aliases />
        <InputGroup label="Route" status={{ type: 'error', message: 'The route has no end' }}>
          <Sample label="From" text="Lighthouse" />
          <InputGroupText>to</InputGroupText>
          <Sample label="To" />
        </InputGroup>
      </div>
      <div {...stylex.props(styles.grid)}>
        <NumberSample label="Daily goal in words" number={3000} min={0} step={100} isIntegerOnly />
        <NumberSample label="Price" hasClear min={0} max={99.9} step={0.1} isWheelEnabled={false} />
        <NumberSample label="Locked number" number={12} isDisabled disabledMessage="Set by the platform" />
        <AreaSample label="Summary" text="一个替死人送信的人，收到了自己写的信。" rows={2} />
        <AreaSample
          label="Blurb"
          text="A keeper of letters finds one in his own hand."
          maxLength={50}
          description="What readers see first"
        />
        <SavingArea />
        <AreaSample
          label="Rules"
          text="No magic without a price"
          status={{ type: 'error', message: 'Name the price' }}
        />
        <AreaSample label="Imported" text="It stands as it came" isReadOnly />
        <AreaSample label="Search words" startIcon="search" isDisabled text="灯塔" />
      </div>
      <div {...stylex.props(styles.grid)}>
        <Form />
        <FormLayoutContext value={{ direction: 'horizontal-labels', defaultOptionality: 'required' }}>
          <Stack gap={3}>
            <Sample label="Genre" text="Mystery" isRequired />
            <Sample label="Subtitle" isOptional description="Under the title on the cover" />
          </Stack>
        </FormLayoutContext>
      </div>
    </Stack>
  )
}
