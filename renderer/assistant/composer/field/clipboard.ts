import { $generateNodesFromSerializedNodes, $getLexicalContent } from '@lexical/clipboard'
import {
  $addUpdateTag,
  $insertNodes,
  COMMAND_PRIORITY_HIGH,
  COPY_COMMAND,
  CUT_COMMAND,
  type LexicalEditor,
  type LexicalNode,
  mergeRegister,
  PASTE_COMMAND,
  PASTE_TAG,
} from 'lexical'
import { upgradePastedReferences } from '../../message/index.ts'
import { $partsToNodes } from './content.ts'
import type { ComposerBehaviour } from './editing.ts'

const OWN_TYPE = 'application/x-lexical-editor'

export function registerClipboard(editor: LexicalEditor, getBehaviour: () => ComposerBehaviour): () => void {
  // The plain-text editor hands over names only. With the nodes beside them a chip stays what it was.
  const $addNodes = (event: ClipboardEvent | KeyboardEvent | null) => {
    const nodes = $getLexicalContent(editor)
    if (nodes && event && 'clipboardData' in event) event.clipboardData?.setData(OWN_TYPE, nodes)
    return false
  }
  return mergeRegister(
    editor.registerCommand(COPY_COMMAND, $addNodes, COMMAND_PRIORITY_HIGH),
    editor.registerCommand(CUT_COMMAND, $addNodes, COMMAND_PRIORITY_HIGH),
    editor.registerCommand(
      PASTE_COMMAND,
      (event) => {
        const data = 'clipboardData' in event ? event.clipboardData : null
        if (!data) return false
        event.preventDefault()
        const text = data.getData('text/plain')
        // Word processors put a picture of the text beside it.
        if (text === '' && data.files.length > 0) {
          getBehaviour().onPasteFiles([...data.files])
          return true
        }
        $addUpdateTag(PASTE_TAG)
        const parts = upgradePastedReferences(text, getBehaviour().listReferences())
        $insertNodes($ownNodes(editor, data.getData(OWN_TYPE)) ?? $partsToNodes(parts))
        return true
      },
      COMMAND_PRIORITY_HIGH,
    ),
  )
}

/** The nodes that were copied from a composer; the chapter editor offers its own kinds under the same type. */
function $ownNodes(editor: LexicalEditor, json: string): LexicalNode[] | undefined {
  const { namespace, nodes } = json ? JSON.parse(json) : {}
  return namespace === editor._config.namespace ? $generateNodesFromSerializedNodes(nodes) : undefined
}
