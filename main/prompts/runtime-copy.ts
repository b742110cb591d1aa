import { NOVEL_COPY } from './novel-copy.ts'
import { RUN_COPY } from './run-copy.ts'
import { SUMMARY_COPY } from './summary-copy.ts'
import { SYSTEM_COPY } from './system-copy.ts'

const copyIn = <Language extends 'zh-CN' | 'en-US'>(language: Language) => ({
  ...SYSTEM_COPY[language],
  ...NOVEL_COPY[language],
  ...RUN_COPY[language],
  ...SUMMARY_COPY[language],
})

/** Chinese for authors with a Chinese interface, English for all others. `fillCopy` puts the values in. */
export const assistantRuntimeCopy = { 'zh-CN': copyIn('zh-CN'), 'en-US': copyIn('en-US') }
