// What every workspace stands on: the line to the main process, the account, texts, stores and shared pieces.
export { quillVane } from './quill-vane.ts'
export { cn } from './cn.ts'
export { applyStoredTheme, getStoredTheme, saveTheme, type ThemeChoice, themeOptions } from './theme.ts'
export { AppErrorFallback, ErrorBoundary } from './error-boundary.tsx'
export { SharedUiProvider } from './shared-ui-provider.tsx'
export { getLanguage, type Language, LANGUAGES, toContentLocale } from './i18n/languages.ts'
export { loadLanguage, type MessageKey, translate } from './i18n/translate.ts'
export { type Translate, useTranslation } from './i18n/use-translation.ts'
export { AccountAccessGate } from './account/account-access-gate.tsx'
export { accountStorage, captureAccountStorage } from './account/account-storage.ts'
export { AuthForm } from './account/auth-form.tsx'
export { AuthModal } from './account/auth-modal.tsx'
export { requireSignedInAccount, useAuthStore } from './account/auth-store.ts'
export { flushEditorsForUpdate, registerEditorSave } from './account/editor-saves.ts'
export { createLatestOnlyFetcher } from './data/latest-only.ts'
export { type Action, useAction } from './data/use-action.ts'
export { type ChangeSignal, type Read, setReadValue, useRead } from './data/use-read.ts'
export {
  actionErrorKey,
  authorFacingText,
  describeIpcError,
  type IpcErrorDescription,
} from './errors/describe-error.ts'
export { useAppModalsStore } from './stores/app-modals-store.ts'
