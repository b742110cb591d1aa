import { TextInput } from '../../../kit/index.ts'

const comparable = (text: string) => text.trim().normalize('NFC').toLocaleLowerCase()

export const matchesConfirmationPhrase = (typed: string, expected: string) =>
  comparable(typed) === comparable(expected)

interface ConfirmationPhraseProps {
  /** Says which words to type. */
  label: string
  value: string
  isDisabled: boolean
  onChange: (value: string) => void
}

/** For what nothing brings back: a click alone could be a slip. */
export function ConfirmationPhrase({ label, value, isDisabled, onChange }: ConfirmationPhraseProps) {
  return (
    <TextInput
      label={label}
      width="100%"
      value={value}
      hasSpellCheck={false}
      isDisabled={isDisabled}
      onChange={onChange}
    />
  )
}
