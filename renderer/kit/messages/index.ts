export { componentMessages } from './catalogues/index.ts'
export { devError, devWarn, formatDevMessage, warnOnce } from './development.ts'
export { UiEnvironment, useModalDialogs, useOverlayContainer, useTranslation } from './environment.tsx'
export type { Overrides, Translate } from './message.ts'
export {
  ComponentLocaleProvider,
  InternationalizationProvider,
  useLocale,
  useTranslator,
} from './provider.tsx'
