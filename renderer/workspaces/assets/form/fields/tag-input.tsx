/*
 * Lets a list of tags be edited as tokens with one text draft beside them. The parent owns the
 * tags; only the draft lives here. Typed text and suggestions both go through the same merging,
 * which trims, drops blanks and ignores case, so a tag already taken is neither added again nor
 * suggested.
 */
import { useState } from 'react'
import { Token } from '../../../../kit/index.ts'
import { SuggestionField } from './suggestion-field.tsx'

interface TagInputProps {
  label: string
  placeholder: string
  value: readonly string[]
  onValueChange: (tags: string[]) => void
  suggestions?: readonly string[]
  /** What sets one from the next in a text that is pasted. */
  separators?: RegExp
  isDisabled: boolean
}

const comparable = (tag: string) => tag.toLocaleLowerCase()

/** The tags with the new ones, each once, however it is written. */
function addTags(tags: readonly string[], given: readonly string[]): string[] {
  // The given tags stay in front, untouched and in order, so whatever lies past their length is
  // new. The suggestions rely on this when they slice the result.
  const all = [...tags]
  const known = new Set(tags.map(comparable))
  for (const tag of given.map((piece) => piece.trim())) {
    // The first spelling wins: with "a" taken, "A, b,,B" adds only "b".
    if (tag === '' || known.has(comparable(tag))) continue
    known.add(comparable(tag))
    all.push(tag)
  }
  return all
}

export function TagInput({
  label,
  placeholder,
  value,
  onValueChange,
  suggestions = [],
  separators = /[,，]/,
  isDisabled,
}: TagInputProps) {
  const [draft, setDraft] = useState('')
  const commit = (text: string) => {
    const tags = addTags(value, text.split(separators))
    // Merging can only lengthen the list, so an equal length means nothing new, and the parent is
    // not called. The draft is cleared either way.
    if (tags.length > value.length) onValueChange(tags)
    setDraft('')
  }
  return (
    <SuggestionField
      label={label}
      placeholder={value.length === 0 ? placeholder : undefined}
      width="100%"
      value={draft}
      isDisabled={isDisabled}
      commitOnBlur
      suggestions={addTags(value, suggestions).slice(value.length)}
      onValueChange={setDraft}
      onCommit={commit}
      onEmptyBackspace={() => value.length > 0 && onValueChange(value.slice(0, -1))}
      className="[&_.velmor-text-input]:flex-wrap [&_.velmor-text-input]:gap-1 [&_.velmor-text-input]:py-0.5 [&_input]:min-w-8"
    >
      {value.map((tag) => (
        <Token
          key={tag}
          label={tag}
          isDisabled={isDisabled}
          onRemove={() => onValueChange(value.filter((other) => other !== tag))}
        />
      ))}
    </SuggestionField>
  )
}
