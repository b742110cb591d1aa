import {
  $getSelection,
  $isRangeSelection,
  BEFORE_INPUT_COMMAND,
  COMMAND_PRIORITY_HIGH,
  COMPOSITION_END_COMMAND,
  COMPOSITION_START_COMMAND,
  INPUT_COMMAND,
  type LexicalEditor,
  mergeRegister,
} from 'lexical'

const hasSeveralLines = (text: string | null): text is string => text !== null && /[^\n]\n|\n[^\n]/.test(text)

/**
 * An input method, or whatever else types for the author, can write several lines at once: an address, a signature. The browser
 * parts the paragraph for them, and the editor takes that back and loses the words. So `$insert` writes them.
 */
export function registerWrittenLines(editor: LexicalEditor, $insert: (text: string) => void): () => void {
  /** What is being composed, as the editor knows it. */
  let letters = ''
  return mergeRegister(
    editor.registerCommand(
      BEFORE_INPUT_COMMAND,
      (event) => {
        if (event.inputType !== 'insertText' || !hasSeveralLines(event.data)) return false
        event.preventDefault()
        $insert(event.data)
        return true
      },
      COMMAND_PRIORITY_HIGH,
    ),
    editor.registerCommand(
      COMPOSITION_START_COMMAND,
      () => {
        letters = ''
        return false
      },
      COMMAND_PRIORITY_HIGH,
    ),
    editor.registerCommand(
      INPUT_COMMAND,
      ({ inputType, data }) => {
        if (inputType !== 'insertCompositionText') return false
        if (hasSeveralLines(data)) return true
        letters = data ?? ''
        return false
      },
      COMMAND_PRIORITY_HIGH,
    ),
    editor.registerCommand(
      COMPOSITION_END_COMMAND,
      ({ data }) => {
        if (!hasSeveralLines(data)) return false
        // Once the editor has ended the composition, in which the letters still stand.
        editor.update(() => {
          const selection = $getSelection()
          if (!$isRangeSelection(selection)) return
          const { key, offset, type } = selection.focus
          if (type === 'text') selection.anchor.set(key, Math.max(0, offset - letters.length), type)
          $insert(data)
        })
        return false
      },
      COMMAND_PRIORITY_HIGH,
    ),
  )
}
