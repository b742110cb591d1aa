import { useState, type ChangeEvent, type CompositionEvent } from 'react'

type TextElement = HTMLInputElement | HTMLTextAreaElement

/**
 * The text that a controlled field shows. While an input method composes, it is exactly what stands in the
 * field, whatever the owner makes of it: a value written into the field then would end the composition and
 * leave its letters behind, or double them. The owner's value holds again once the candidate is confirmed.
 */
export function useComposedText(value: string) {
  const [composed, setComposed] = useState<string>()
  return {
    shown: composed ?? value,
    /** Call it for each change, before the owner hears of it. */
    follow: ({ target, nativeEvent }: ChangeEvent<TextElement>) => {
      const isComposing = nativeEvent instanceof InputEvent && nativeEvent.isComposing
      setComposed(isComposing ? target.value : undefined)
    },
    release: (_event?: CompositionEvent<TextElement>) => setComposed(undefined),
  }
}
