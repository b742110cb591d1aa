import { type Action, useAction } from '../data/use-action.ts'
import type { MessageKey, MessageValues } from '../i18n/translate.ts'
import { type Translate, useTranslation } from '../i18n/use-translation.ts'

/** Why the main process refuses a change of a skill. The texts find their figures in what it says beside the reason. */
const REFUSALS: Record<string, MessageKey> = {
  name_reserved: 'settings.skills.refused.nameReserved',
  name_always_on: 'settings.skills.refused.nameAlwaysOn',
  no_trigger: 'settings.skills.refused.noTrigger',
  budget_full: 'settings.skills.refused.budgetFull',
  catalogue_full: 'settings.skills.refused.catalogueFull',
  not_own: 'settings.skills.refused.notOwn',
  marketplace_text: 'settings.skills.refused.marketplaceText',
  built_in_text: 'settings.skills.refused.builtInText',
  protected: 'settings.skills.refused.protected',
  text_changed: 'settings.skills.refused.textChanged',
}

/** As `useAction`, for whatever changes a skill: what the main process refuses is said in the author's language. */
export function useSkillAction<Args extends unknown[], Result>(
  perform: (...args: Args) => Promise<Result>,
  failureKey: MessageKey,
): Action<Args, Result> {
  const { t } = useTranslation()
  return useAction(async (...args: Args) => {
    try {
      return await perform(...args)
    } catch (error) {
      throw inAuthorsWords(error, t)
    }
  }, failureKey)
}

function inAuthorsWords(error: unknown, t: Translate): unknown {
  const { details } = error as { details?: MessageValues }
  const key = REFUSALS[String(details?.reason)]
  return key ? Object.assign(new Error(t(key, details)), { forAuthor: true }) : error
}
