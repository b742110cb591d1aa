import { authorLanguage } from '../../runtime/index.ts'
import { fillCopy, TEXTS, type Texts } from '../../texts/index.ts'
import { applicationPorts } from './ports.ts'

type DestructiveAction = Exclude<keyof Texts['deletion'], 'everywhere' | 'onlyHere'>

interface Circumstances {
  /** What is about to go. */
  title?: string
  /** How cloud sync stands where the data has ever been in the cloud. */
  sync?: 'on' | 'paused' | undefined
}

/**
 * Asks outside the page before something is gone for good. Enter, Escape and closing the question mean no, and so
 * does a program without anybody to ask.
 */
export async function confirmDestructiveAction(
  action: DestructiveAction,
  windowId: string,
  { title = '', sync }: Circumstances = {},
): Promise<boolean> {
  const { application } = applicationPorts
  if (!application) return false
  const { everywhere, onlyHere, [action]: prompt } = TEXTS[authorLanguage(application.locale)].deletion
  const detail =
    sync === 'paused' ? onlyHere : [prompt.detail, ...(sync === 'on' ? [everywhere] : [])].join('\n')
  const message = fillCopy(prompt.message, { title })
  const answer = await application.ask(
    { kind: 'warning', ...prompt, message, detail, defaultButton: 1, cancelButton: 1 },
    windowId,
  )
  return answer === 0
}
