export { componentMessages } from './catalogues/index.ts'
export { devError, devWarn, formatDevMessage, warnOnce } from './development.ts'
export {
  UiEnvironment,
  useModalDialogs,
  useOverlayContainer,
  useTranslation,
  type UiEnvironmentValue,
} from './environment.tsx'
export type { Catalogues, MessageValues, Overrides, Translate } from './message.ts'
export {
  ComponentLocaleProvider,
  InternationalizationProvider,
  useLocale,
  useTranslator,
} from './provider.tsx'
