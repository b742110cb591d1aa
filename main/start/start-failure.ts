import type { DesktopHost } from '../../desktop/index.ts'
import { authorLanguage, storageTroubleOf, WindowsStoreProfileError } from '../runtime/index.ts'
import { TEXTS } from '../texts/index.ts'
import { LocalDataUnavailableError } from './local-runtime.ts'

/** No window can be shown. The reason is the desktop's own and meant for whoever sits at the terminal. */
export class NoWindowError extends Error {
  override name = 'NoWindowError'
}

/**
 * Says why the program cannot start, also where nobody sees a terminal. When `maySignOut`, the author can leave the
 * account whose data cannot be opened; true when they want to.
 */
export async function showStartFailure(
  host: DesktopHost,
  error: unknown,
  { maySignOut = false } = {},
): Promise<boolean> {
  const texts = TEXTS[authorLanguage(host.locale)].startFailure
  const trouble = storageTroubleOf(error) ?? troubleOf(error)
  const { message, detail } = texts[trouble]
  const box = maySignOut
    ? { detail: `${detail}\n\n${texts.leave}`, buttons: [texts.quit, texts.signOut] }
    : { detail, buttons: [texts.quit] }
  const answer = await host
    .showMessage({ kind: 'error', title: texts.title, message, ...box }, host.windows[0])
    .catch(() => 0)
  return answer === 1
}

function troubleOf(error: unknown): 'closed' | 'package' | 'other' {
  if (error instanceof LocalDataUnavailableError) return 'closed'
  return error instanceof WindowsStoreProfileError ? 'package' : 'other'
}
