import type { DesktopHost } from '../../desktop/index.ts'
import { dialogLanguage } from '../runtime/index.ts'
import { LocalDataUnavailableError } from './local-runtime.ts'

const TEXTS = {
  'zh-CN': {
    title: '无法打开 Larkspindle',
    data: '本地数据库打不开。你的小说没有改动。',
    other: '启动时出了问题。你的小说没有改动。',
    detail: '请重新启动应用。如果问题依旧，请先备份数据文件夹，再联系我们。',
    buttons: ['退出'],
  },
  'en-US': {
    title: 'Unable to open Larkspindle',
    data: 'The local database cannot be opened. Your novels were not changed.',
    other: 'Something went wrong while starting. Your novels were not changed.',
    detail: 'Please start the app again. If this keeps happening, back up the data folder and contact us.',
    buttons: ['Quit'],
  },
}

/** No window can be shown. The reason is the desktop's own and meant for whoever sits at the terminal. */
export class NoWindowError extends Error {
  override name = 'NoWindowError'
}

/** The last thing that a program which cannot start does: it says so, also where nobody sees a terminal. */
export async function showStartFailure(host: DesktopHost, error: unknown): Promise<void> {
  const { title, data, other, detail, buttons } = TEXTS[dialogLanguage(host.locale)]
  const message = error instanceof LocalDataUnavailableError ? data : other
  await host.showMessage({ kind: 'error', title, message, detail, buttons }, host.windows[0]).catch(() => {})
}
