import { namedThings, type WorldChange } from '../../../../shared/assistant/index.ts'
import type { Translate } from '../../../shell/index.ts'

const LISTED = 3

/** The first names, and how many more there are: below them all stand one by one. */
export function namesOf(t: Translate, change: WorldChange): string {
  const things = namedThings(change)
  const names = things.slice(0, LISTED).map(({ name }) => name)
  const others = things.length - LISTED
  return [...names, ...(others > 0 ? [`+${others}`] : [])].join(t('ai.assistant.ask.separator'))
}
