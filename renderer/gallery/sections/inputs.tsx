import * as stylex from '@stylexjs/stylex'
import { useState } from 'react'
import { InputGroup, InputGroupText, Stack, TextInput, type TextInputProps } from '../../kit/index.ts'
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

type SampleProps = Omit<TextInputProps, 'value' | 'onChange'> & { text?: string }

/** An input that keeps what is typed into it. */
function Sample({ text = '', ...props }: SampleProps) {
  const [value, setValue] = useState(text)
  return <TextInput {...props} value={value} onChange={setValue} />
}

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
        <Sample label="Small" size="sm" text="28" />
        <Sample label="Large" size="lg" text="40" />
      </div>
      <div {...stylex.props(styles.grid)}>
        <InputGroup label="Find in the novel" description="Words of the author">
          <Sample label="Words" startIcon="search" text="灯" hasClear />
          <InputGroupText>3 of 12</InputGroupText>
        </InputGroup>
        <InputGroup label="Route" status={{ type: 'error', message: 'The route has no end' }}>
          <Sample label="From" text="Lighthouse" />
          <InputGroupText>to</InputGroupText>
          <Sample label="To" />
        </InputGroup>
      </div>
    </Stack>
  )
}
