import type { MessageBox } from '../../../desktop/index.ts'
import { dialogLanguage } from '../../runtime/index.ts'
import { TEXTS } from '../../texts/index.ts'
import type { ResetFailure } from './local-data-reset.ts'

/** Said in place of a start that opens no data. */
export function resetRecoveryCopy(locale: string): MessageBox {
  const { title, detail, quit } = TEXTS[dialogLanguage(locale)].resetUnclear
  return { kind: 'error', title, message: title, detail, buttons: [quit] }
}

/** Said when a reset had begun and cleared nothing. */
export function resetFailureCopy(failure: ResetFailure, locale: string): MessageBox {
  const { title, detail, restart, ...reasons } = TEXTS[dialogLanguage(locale)].resetFailure
  return { kind: 'error', title, message: reasons[failure], detail, buttons: [restart] }
}
