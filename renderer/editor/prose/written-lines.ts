import {
  $getNodeByKey,
  $getSelection,
  $isRangeSelection,
  $isTextNode,
  BEFORE_INPUT_COMMAND,
  COMMAND_PRIORITY_HIGH,
  COMPOSITION_END_COMMAND,
  COMPOSITION_START_COMMAND,
  INPUT_COMMAND,
  type LexicalEditor,
  mergeRegister,
  type NodeKey,
} from 'lexical'

const hasSeveralLines = (text: string | null): text is string => text !== null && /[^\n]\n|\n[^\n]/.test(text)

/**
 * An input method, or whatever else types for the author, can write several lines at once: an address, a signature. The browser
 * parts the paragraph for them, and the editor takes that back and loses the words. So `$insert` writes them.
 */
export function registerWrittenLines(editor: LexicalEditor, $insert: (text: string) => void): () => void {
  /** What is being composed, as the editor knows it. */
  let letters = ''
  let place: ComposedPlace | undefined
  const noteComposed = ({ inputType, data }: InputEvent) => {
    if (inputType !== 'insertCompositionText') return
    if (hasSeveralLines(data)) place ??= editor.getEditorState().read(() => $readPlace(letters.length))
    else letters = data ?? ''
  }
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
        place = undefined
        // Once the browser has parted the paragraph, the editor may have read that. A listener that is there comes only once.
        editor.getRootElement()?.addEventListener('beforeinput', noteComposed)
        return false
      },
      COMMAND_PRIORITY_HIGH,
    ),
    editor.registerCommand(
      INPUT_COMMAND,
      ({ inputType, data }) => inputType === 'insertCompositionText' && hasSeveralLines(data),
      COMMAND_PRIORITY_HIGH,
    ),
    editor.registerCommand(
      COMPOSITION_END_COMMAND,
      ({ data }) => {
        if (!hasSeveralLines(data)) return false
        // Once the editor has ended the composition.
        editor.update(() => {
          const node = place && $getNodeByKey(place.key)
          if (place && $isTextNode(node)) node.setTextContent(place.text).select(place.start, place.end)
          $insert(data)
        })
        return false
      },
      COMMAND_PRIORITY_HIGH,
    ),
  )
}

/** A text of the editor's, and where in it the letters stand that are composed. */
interface ComposedPlace {
  key: NodeKey
  text: string
  start: number
  end: number
}

function $readPlace(letters: number): ComposedPlace | undefined {
  const selection = $getSelection()
  const node = $isRangeSelection(selection) ? selection.focus.getNode() : undefined
  if (!$isRangeSelection(selection) || !$isTextNode(node)) return undefined
  const end = selection.focus.offset
  return { key: node.getKey(), text: node.getTextContent(), start: Math.max(0, end - letters), end }
}
