import type { MessageBox } from '../../../desktop/index.ts'
import { dialogLanguage } from '../../runtime/index.ts'
import { TEXTS } from '../../texts/index.ts'
import type { LateFailure } from './installer.ts'

/** Said when an update was about to be installed, and all work had been stopped for it. */
export function installFailureCopy(failure: LateFailure, locale: string): MessageBox {
  const { title, detail, restart, ...reasons } = TEXTS[dialogLanguage(locale)].updateFailure
  return { kind: 'error', title, message: reasons[failure], detail, buttons: [restart] }
}
