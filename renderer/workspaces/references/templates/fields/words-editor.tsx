/*
 * Edits one text in a Lexical editor in which directives stand as single tokens. The text goes in
 * when the editor is made; after that, each change is reported through `onChange` and expected
 * back as `value`. Reported texts wait in a queue, by which a returning one is told from a change
 * made elsewhere, and only the latter is written into the editor. Where the source can be shown, a
 * row below offers the variables, to insert at the caret or to put in place of a pressed token.
 */
import { LexicalComposer } from '@lexical/react/LexicalComposer'
import { useLexicalComposerContext } from '@lexical/react/LexicalComposerContext'
import { ContentEditable } from '@lexical/react/LexicalContentEditable'
import { LexicalErrorBoundary } from '@lexical/react/LexicalErrorBoundary'
import { PlainTextPlugin } from '@lexical/react/LexicalPlainTextPlugin'
import { $getNearestNodeFromDOMNode, $getNodeByKey, $insertNodes } from 'lexical'
import { type MouseEvent, type ReactNode, useEffect, useEffectEvent, useRef, useState } from 'react'
import { Button } from '../../../../kit/index.ts'
import { useTranslation } from '../../../../shell/index.ts'
import { TemplateVariableToken } from '../../../../templates/index.ts'
import { useTemplateEditing } from './editing-context.ts'
import { $readText, $writeText, registerTemplateText } from './template-nodes.ts'
import { $createTemplateTokenNode, TemplateTokenNode } from './token-node.tsx'

interface WordsEditorProps {
  value: string
  onChange: (text: string) => void
  labelledBy: string
  isMultiline: boolean
  /** Where the author has pressed, in characters of the text. */
  caret: number
  className: string
  /** Without it, the field offers no variables. */
  onShowSource?: () => void
}

/** The field that has the keyboard. All others only look like it, so that hundreds of them cost little. */
export function WordsEditor(props: WordsEditorProps) {
  // Built once, with the first `value` and `caret`. Later texts come in through the effect in
  // `Words`, so typing does not rebuild the editor.
  const [config] = useState(() => ({
    namespace: 'template-field',
    nodes: [TemplateTokenNode],
    editorState: () => $writeText(props.value, props.caret),
    theme: { paragraph: 'm-0 [font:inherit]' },
    onError(error: Error) {
      throw error
    },
  }))
  return (
    <LexicalComposer initialConfig={config}>
      <Words {...props} />
    </LexicalComposer>
  )
}

function Words({ value, onChange, labelledBy, isMultiline, className, onShowSource }: WordsEditorProps) {
  const { t } = useTranslation()
  const { parameters } = useTemplateEditing()
  const [editor] = useLexicalComposerContext()
  /** What was reported and has not come back yet: a later letter may stand here already. */
  const told = useRef<string[]>([])
  // Compares with the last text reported, or with `value` when none is waiting. Writing an outside
  // change into the editor also sets off the listener, and this keeps it from being reported as
  // the author's edit.
  const tell = useEffectEvent((text: string) => {
    if (text === (told.current.at(-1) ?? value)) return
    told.current.push(text)
    onChange(text)
  })
  // `tell` is an effect event and reads the latest props, so the listeners need not be registered
  // again, and the focus not taken again, with every new `value`.
  useEffect(() => {
    editor.focus()
    return registerTemplateText(editor, isMultiline, (text) => tell(text))
  }, [editor, isMultiline])
  useEffect(() => {
    const place = told.current.indexOf(value)
    // A report that has come back settles those before it as well, since several may arrive as one
    // render. With `a`, `ab` and `abc` waiting and `ab` returned, `abc` stays queued and the
    // editor is not touched.
    if (place >= 0) return void told.current.splice(0, place + 1)
    const text = editor.read($readText)
    if (text === value) return
    // Undone, or saved elsewhere: the caret goes to where that has changed the text.
    told.current = []
    // The queue has to be empty by now: `discrete` runs the listener at once, and `tell` must find
    // the text equal to `value`. If `abcd` becomes `abXcd`, the shared end is 2 and the caret goes
    // to 5 - 2 = 3, right behind the `X`.
    editor.update(() => $writeText(value, value.length - sharedEnd(text, value)), { discrete: true })
  }, [editor, value])

  // The key of the token pressed last, which the next variable replaces. The key is kept and not
  // the node, because Lexical clones nodes as they change.
  const [inspected, setInspected] = useState<string>()
  const inspect = (event: MouseEvent) => {
    const token = event.target instanceof Element && event.target.closest('[data-variable]')
    if (!token) return setInspected(undefined)
    // It would take the focus, and with it every key that follows.
    event.preventDefault()
    editor.update(() => {
      const node = $getNearestNodeFromDOMNode(token)
      // The prevented press sets no caret, so it is put behind the token here.
      node?.selectNext(0, 0)
      setInspected(node?.getKey())
    })
  }
  const insert = (key: string) => {
    editor.update(() => {
      const made = $createTemplateTokenNode(`{{ ${key} }}`)
      // The token may have been deleted since it was pressed. The lookup then gives null, and the
      // variable goes in at the caret instead.
      const replaced = inspected === undefined ? null : $getNodeByKey(inspected)
      if (replaced) {
        replaced.replace(made)
        made.selectNext(0, 0)
      } else $insertNodes([made])
    })
    setInspected(undefined)
    // A button worked by keyboard has the focus itself, so it is handed back to the text.
    editor.focus()
  }
  return (
    <>
      <div onMouseDown={inspect}>
        <PlainTextPlugin
          ErrorBoundary={LexicalErrorBoundary}
          contentEditable={
            <ContentEditable
              aria-labelledby={labelledBy}
              aria-multiline={isMultiline}
              className={className}
            />
          }
        />
      </div>
      {onShowSource && (
        <Row>
          {parameters.length > 0 && (
            <span className="me-1 text-(length:--text-supporting-size) text-(--color-text-secondary)">
              {t(inspected === undefined ? 'templates.text.insert' : 'templates.text.replace')}
            </span>
          )}
          {parameters.map((parameter) => (
            <button key={parameter.key} type="button" onClick={() => insert(parameter.key)}>
              <TemplateVariableToken name={parameter.key} parameter={parameter} />
            </button>
          ))}
          <Button
            variant="ghost"
            size="sm"
            label={t('templates.text.source')}
            className="-me-2 ms-auto"
            onClick={onShowSource}
          />
        </Row>
      )}
    </>
  )
}

/** A press here leaves the caret in the text. */
const Row = ({ children }: { children: ReactNode }) => (
  <div className="flex flex-wrap items-center gap-1" onMouseDown={(event) => event.preventDefault()}>
    {children}
  </div>
)

function sharedEnd(one: string, other: string): number {
  let length = 0
  // The bound is needed for equal texts: past their start `at` gives `undefined` for both, and the
  // loop would not end.
  while (length < Math.min(one.length, other.length) && one.at(-1 - length) === other.at(-1 - length))
    length++
  return length
}
