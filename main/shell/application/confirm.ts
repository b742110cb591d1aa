import { dialogLanguage } from '../../runtime/index.ts'
import { applicationPorts } from './ports.ts'

/** What each question says; its first button does it. */
const DESTRUCTIVE_PROMPTS = {
  purge_project: {
    'zh-CN': {
      title: '永久删除作品',
      message: '永久删除这部作品？',
      detail: '它的章节、大纲和故事设定会一并删除，之后无法恢复。已删除章节的副本在到期前仍会保留。',
      buttons: ['永久删除', '取消'],
    },
    'en-US': {
      title: 'Delete for good',
      message: 'Delete this novel for good?',
      detail:
        'Its chapters, outline and story world go with it and cannot come back. Copies of chapters that you deleted before stay until they expire.',
      buttons: ['Delete for good', 'Cancel'],
    },
  },
  empty_recycle_bin: {
    'zh-CN': {
      title: '清空回收站',
      message: '永久删除回收站中的所有作品？',
      detail: '它们的章节、大纲和故事设定会一并删除，之后无法恢复。',
      buttons: ['全部删除', '取消'],
    },
    'en-US': {
      title: 'Empty the trash',
      message: 'Delete every novel in the trash for good?',
      detail: 'Their chapters, outlines and story worlds go with them and cannot come back.',
      buttons: ['Delete all', 'Cancel'],
    },
  },
} as const

export type DestructiveAction = keyof typeof DESTRUCTIVE_PROMPTS

/**
 * Asks outside the page before something is gone for good. Enter, Escape and closing the question mean no, and so
 * does a program without anybody to ask.
 */
export async function confirmDestructiveAction(
  action: DestructiveAction,
  windowId: string,
): Promise<boolean> {
  const { application } = applicationPorts
  if (!application) return false
  const prompt = DESTRUCTIVE_PROMPTS[action][dialogLanguage(application.locale)]
  const answer = await application.ask(
    { kind: 'warning', ...prompt, defaultButton: 1, cancelButton: 1 },
    windowId,
  )
  return answer === 0
}
