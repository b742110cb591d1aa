import type { Language } from '../../../shared/text/index.ts'
import { TEXTS } from '../../texts/index.ts'

/** What authors read in the place of a shipped skill's name. */
export const shippedName = (skill: string, language: Language): string | undefined =>
  (TEXTS[language].skills as Partial<Record<string, string>>)[skill]
