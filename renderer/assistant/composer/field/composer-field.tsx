import { LexicalComposer } from '@lexical/react/LexicalComposer'
import { useLexicalComposerContext } from '@lexical/react/LexicalComposerContext'
import { ContentEditable } from '@lexical/react/LexicalContentEditable'
import { LexicalErrorBoundary } from '@lexical/react/LexicalErrorBoundary'
import { PlainTextPlugin } from '@lexical/react/LexicalPlainTextPlugin'
import {
  $getNearestNodeFromDOMNode,
  $getRoot,
  $getSelection,
  $insertNodes,
  $isRangeSelection,
  $setSelection,
  CLEAR_HISTORY_COMMAND,
} from 'lexical'
import { Terminal } from 'lucide-react'
import { type MouseEvent, type Ref, useEffect, useEffectEvent, useImperativeHandle, useState } from 'react'
import type { AssistantScope } from '../../../../shared/assistant/index.ts'
import { Badge } from '../../../kit/index.ts'
import { cn, useTranslation } from '../../../shell/index.ts'
import {
  type ComposerPart,
  type InvocableCommand,
  leadWithCommand,
  useReferenceCard,
} from '../../message/index.ts'
import { type ReferenceOption, type ReferenceOptionGroup, tellFromNamesake } from '../references/options.ts'
import { useReferenceOptions } from '../references/use-reference-options.ts'
import { $putInFront, $readParts, $writeParts } from './content.ts'
import { type ComposerBehaviour, markAgain, registerComposer } from './editing.ts'
import { $createReferenceChipNode, CommandNode, ReferenceChipNode } from './nodes.tsx'
import { type PickerGroup, useOpenQuery, usePicker } from './picker.tsx'

export interface ComposerFieldHandle {
  /** No chapter that opens then takes the keyboard from it, until its author leaves it. */
  focus: () => void
  /** Focuses the field unless the author writes in another one. */
  offerFocus: () => void
  /** One step of the history, with the caret at the end unless the author writes in another field. */
  change: (change: (parts: ComposerPart[]) => ComposerPart[]) => void
  /** Begins anew: what stood there can't be brought back by undoing. */
  clear: () => void
  /** In front of what stands there, on a line of its own. The caret stays, also in another field. */
  putInFront: (parts: readonly ComposerPart[]) => void
}

interface ComposerFieldProps extends Omit<ComposerBehaviour, 'listReferences'> {
  scope: AssistantScope
  /** Those of the commands that are skills. */
  skills: readonly InvocableCommand[]
  initialParts: readonly ComposerPart[]
  label: string
  placeholder: string
  ref: Ref<ComposerFieldHandle>
}

/** Where a message is written: plain text, with things that it points at and perhaps a command that leads it. */
export function ComposerField(props: ComposerFieldProps) {
  const [config] = useState(() => ({
    namespace: 'composer',
    nodes: [ReferenceChipNode, CommandNode],
    editorState() {
      $writeParts(props.initialParts)
      // A caret in the field takes the keyboard, wherever the author writes.
      $setSelection(null)
    },
    theme: { paragraph: 'm-0 [font:inherit]' },
    onError(error: Error) {
      throw error
    },
  }))
  return (
    <LexicalComposer initialConfig={config}>
      <Field {...props} />
    </LexicalComposer>
  )
}

function Field({ scope, skills, label, placeholder, ref, ...behaviour }: ComposerFieldProps) {
  const { t, lang } = useTranslation()
  const [editor] = useLexicalComposerContext()
  const [isUsed, setUsed] = useState(false)
  const setUsedNow = () => setUsed(true)
  const { open, dismiss } = useOpenQuery()
  const isReference = open?.trigger === '@'
  const { find, listReferences } = useReferenceOptions(
    scope,
    skills,
    isUsed,
    isReference ? open.query : undefined,
  )
  const findGroups = (query: string) =>
    isReference
      ? find(query).map((group) => referenceRows(group, behaviour.commands, lang))
      : commandRows(behaviour.commands, query)
  // Letters on their way to a Chinese name match nothing: the rows are those from before, until the name stands.
  const fitting = open ? findGroups(open.query) : []
  const groups = open && fitting.length === 0 ? findGroups(open.settled) : fitting
  const picker = usePicker({
    open,
    dismiss,
    groups,
    label: t(isReference ? 'ai.assistant.composer.references' : 'ai.assistant.composer.commands'),
  })

  const card = useReferenceCard({ commands: behaviour.commands })
  const getBehaviour = useEffectEvent(() => ({
    ...behaviour,
    listReferences,
    onPartsChange(parts: ComposerPart[]) {
      // Its chip may be gone.
      card.close()
      behaviour.onPartsChange(parts)
    },
  }))
  useEffect(() => registerComposer(editor, () => getBehaviour()), [editor])
  useEffect(() => markAgain(editor), [editor, skills])
  useImperativeHandle(
    ref,
    () => ({
      focus() {
        editor.getRootElement()?.setAttribute('data-keeps-keys', '')
        editor.focus()
      },
      offerFocus() {
        if (!isWritingElsewhere()) editor.focus()
      },
      change(change) {
        const $write = () => {
          $writeParts(change($readParts()))
          if (isWritingElsewhere()) $setSelection(null)
        }
        editor.update($write, { discrete: true })
      },
      clear() {
        editor.update(() => $writeParts([]), { discrete: true })
        editor.dispatchCommand(CLEAR_HISTORY_COMMAND, undefined)
      },
      putInFront(parts) {
        const isWrittenIn = editor.getRootElement() === document.activeElement
        const $write = () => {
          $putInFront(parts)
          if (!isWrittenIn) $setSelection(null)
        }
        editor.update($write, { discrete: true })
      },
    }),
    [editor],
  )
  /** A press on a chip means the text: the chip would take the focus, and with it every key that follows. */
  const pressChip = (event: MouseEvent<HTMLElement>) => {
    const chip = event.target instanceof Element && event.target.closest('[data-tag-ref]')
    if (!chip) return
    event.preventDefault()
    editor.update(() => $getNearestNodeFromDOMNode(chip)?.selectNext(0, 0))
    editor.focus()
  }
  /** A command takes the focus from the mouse, too, and there Enter would not send. The caret stays where it was put. */
  const leaveCommand = () => {
    if (document.activeElement?.matches('[data-command-token]')) editor.getRootElement()?.focus()
  }
  return (
    <div
      className="relative flow-root"
      {...card.handlers}
      onBlur={({ target }) => target.removeAttribute('data-keeps-keys')}
      onMouseDown={pressChip}
      onMouseUp={leaveCommand}
      // Not its focus: the field has that as soon as a page opens, which must not wait for thousands of chapters.
      onKeyDownCapture={setUsedNow}
      onPointerDownCapture={setUsedNow}
    >
      <PlainTextPlugin
        ErrorBoundary={LexicalErrorBoundary}
        contentEditable={
          <ContentEditable
            data-composer-editor
            aria-label={label}
            aria-multiline
            aria-placeholder={placeholder}
            placeholder={
              <p
                aria-hidden="true"
                className="pointer-events-none absolute inset-x-0 top-0 truncate text-(--color-text-secondary)"
              >
                {placeholder}
              </p>
            }
            // The room around the text shows the outline of what has the focus in it.
            className="-m-0.5 max-h-[184px] min-h-10 overflow-y-auto p-0.5 leading-[22px] wrap-anywhere whitespace-pre-wrap outline-none select-text"
            {...picker.fieldProps}
          />
        }
      />
      {picker.list}
      {card.card}
    </div>
  )
}

export const isWritingMessage = (): boolean =>
  document.activeElement?.matches('[data-composer-editor]') === true

/** In a field that is none for messages. Of those there are two for a moment, when the conversation changes its place. */
export const isWritingElsewhere = (): boolean =>
  document.activeElement?.matches(
    ':is(input, textarea, [contenteditable=true]):not([data-composer-editor])',
  ) === true

const referenceRows = (
  { key, label, options }: ReferenceOptionGroup,
  commands: readonly InvocableCommand[],
  language: string,
): PickerGroup => ({
  key,
  label,
  rows: options.map((option) => {
    const told = tellFromNamesake(option, options, language)
    const command = 'command' in option ? option.command : undefined
    return {
      key: option.key,
      name: [
        ...new Set([option.typeLabel, option.label, command && `/${command}`, told ?? option.description]),
      ]
        .filter(Boolean)
        .join(' '),
      description: told,
      content: (
        <span className="grid grid-cols-[92px_minmax(0,1fr)] items-center gap-2">
          <span className="flex min-w-0">
            <Badge variant={option.hue} icon={option.icon} label={option.typeLabel} />
          </span>{' '}
          <span className="flex min-w-0 flex-col">
            <span className={cn('truncate', isNamedByAuthor(option) && 'manuscript')}>{option.label}</span>
            {command && <CommandName name={command} />}
          </span>
        </span>
      ),
      $insert() {
        if ('reference' in option) return $insertNodes([$createReferenceChipNode(option.reference)])
        $getSelection()?.insertText('')
        $writeParts(leadWithCommand($readParts(), option.command, commands))
      },
    }
  }),
})

const CommandName = ({ name }: Pick<InvocableCommand, 'name'>) => (
  <span className="truncate text-(length:--text-supporting-size) text-(--color-text-secondary)">/{name}</span>
)

const isNamedByAuthor = (option: ReferenceOption) =>
  'reference' in option && !['project', 'latest_written_chapter'].includes(option.reference.type)

function commandRows(commands: readonly InvocableCommand[], query: string): PickerGroup[] {
  const wanted = query.toLowerCase()
  const begins = ({ name, displayName }: InvocableCommand) =>
    [name, displayName].some((text) => text.toLowerCase().startsWith(wanted))
  const rows = commands
    .filter(({ name, displayName, description }) =>
      [name, displayName, description].some((text) => text.toLowerCase().includes(wanted)),
    )
    // Many descriptions speak of prose, and still "/prose" has to find the command of that name.
    .sort((one, other) => Number(begins(other)) - Number(begins(one)))
    .map(({ name, displayName, description, refuseBeside }) => ({
      key: name,
      name: `${displayName} /${name} ${description}`,
      icon: Terminal,
      content: (
        <span className="block truncate">
          {displayName} <CommandName name={name} />
        </span>
      ),
      description,
      $insert() {
        const selection = $getSelection()
        const isAlone = $getRoot().getTextContent().trim() === selection?.getTextContent().trim()
        if (isAlone || !refuseBeside) return selection?.insertText(`/${name} `)
        if ($isRangeSelection(selection)) {
          const { key, offset, type } = selection.focus
          selection.anchor.set(key, offset, type)
        }
        refuseBeside()
      },
    }))
  return rows.length > 0 ? [{ key: 'commands', rows }] : []
}
