// First, because the pages' code looks for the bridge while it is loaded.
import '../assistant-pane/main-process.ts'
import { type ReactNode, useState } from 'react'
import { flushSync } from 'react-dom'
import { createRoot } from 'react-dom/client'
import '../../../../renderer/kit/page.css'
import { loadAssistantTexts, selectAccountStorage, Textarea } from '../../../../renderer/shell/index.ts'
import { TemplateEditingContext } from '../../../../renderer/workspaces/references/templates/fields/editing-context.ts'
import { TemplateField } from '../../../../renderer/workspaces/references/templates/fields/template-field.tsx'

const PEOPLE = 50
const FIELDS = ['Name', 'Part in the story', 'Description', 'Never does']
const TEXT = '{{hero}} keeps the ferry, and in ten years has left nobody behind. '

/**
 * Made once outside any component, so the context gets the same object at every render. The key of
 * its one parameter is the name in braces in TEXT.
 */
const editing = {
  parameters: [{ key: 'hero', label: 'Hero', description: '', defaultValue: 'Wren' }],
  choices: [],
  change: () => {},
  remove: () => false,
  faults: new Map<string, string>(),
  unseen: new Map<string, string>(),
  target: undefined,
  lead: () => {},
}

function PlainField({ label, text }: { label: string; text: string }) {
  const [value, setValue] = useState(text)
  return <Textarea label={label} width="100%" value={value} onChange={setValue} />
}

/**
 * Gives 50 * 4 = 200 fields, and both kinds go through here so that their texts are equal. The
 * second field of the person at index 3 gets the key 3.1.
 */
const fields = (draw: (at: string, label: string, text: string) => ReactNode) =>
  Array.from({ length: PEOPLE }, (_, person) =>
    FIELDS.map((label, field) => draw(`${person}.${field}`, label, `${TEXT}${person}`)),
  )

selectAccountStorage('mei')
await loadAssistantTexts()
const container = document.querySelector<HTMLElement>('#root')!

/** Milliseconds until all of them stand there. */
function timeFields(kind: 'template' | 'plain'): number {
  // A new root for each call makes every round a first mount. The container is free for it because
  // the last call unmounted its own.
  const root = createRoot(container)
  const begun = performance.now()
  // Without flushSync the render would only be scheduled, and the clock would be read before the
  // fields exist.
  flushSync(() =>
    root.render(
      <TemplateEditingContext value={editing}>
        {fields((at, label, text) =>
          kind === 'template' ? (
            <TemplateField key={at} at={at} label={label} value={text} isMultiline />
          ) : (
            <PlainField key={at} label={label} text={text} />
          ),
        )}
      </TemplateEditingContext>,
    ),
  )
  // Asking for a size forces style and layout now, so they fall within the time; painting does
  // not.
  container.getBoundingClientRect()
  const taken = performance.now() - begun
  root.unmount()
  return taken
}

// Comes after the awaits above, so whoever waits for window.page also knows that the texts are
// loaded.
Object.assign(window, { page: { timeFields } })
