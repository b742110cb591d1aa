import { useCallback, useState } from 'react'
import { useLatest } from '../../kit/index.ts'
import { actionErrorKey, authorFacingText, describeRefusal, tellPageFault } from '../errors/describe-error.ts'
import type { Language } from '../i18n/languages.ts'
import type { MessageKey, MessageValues } from '../i18n/translate.ts'
import { useTranslation } from '../i18n/use-translation.ts'

export interface Action<Args extends unknown[], Result> {
  /** Never rejects: undefined means that it failed, and the error says why. */
  run: (...args: Args) => Promise<Result | undefined>
  isPending: boolean
  /** Why the last run failed, as the author reads it. */
  error: string | undefined
  clearError: () => void
}

/** Something the author starts that the main process may refuse. `failureKey` names what did not work. */
export function useAction<Args extends unknown[], Result>(
  perform: (...args: Args) => Promise<Result>,
  failureKey: MessageKey,
): Action<Args, Result> {
  const [pending, setPending] = useState(0)
  const [failure, setFailure] = useState<{ key: MessageKey; values?: MessageValues; text?: string }>()
  const { t, lang } = useTranslation()
  const latest = useLatest({ perform, failureKey })
  const run = useCallback(
    async (...args: Args) => {
      setFailure(undefined)
      setPending((count) => count + 1)
      try {
        return await latest.current.perform(...args)
      } catch (thrown) {
        tellPageFault(latest.current.failureKey, thrown)
        const key = actionErrorKey(thrown, latest.current.failureKey)
        setFailure(describeRefusal(thrown) ?? { key, text: authorFacingText(thrown) })
        return undefined
      } finally {
        setPending((count) => count - 1)
      }
    },
    [latest],
  )
  return {
    run,
    isPending: pending > 0,
    error: failure && (failure.text ?? t(failure.key, inFigures(failure.values, lang))),
    clearError: useCallback(() => setFailure(undefined), []),
  }
}

/** Numbers as the author writes them. */
const inFigures = (values: MessageValues = {}, lang: Language): MessageValues =>
  Object.fromEntries(
    Object.entries(values).map(([name, value]) => [
      name,
      typeof value === 'number' ? value.toLocaleString(lang) : value,
    ]),
  )
