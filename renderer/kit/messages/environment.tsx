import { createContext, useContext, type ReactNode } from 'react'
import { ComponentLocaleProvider } from './provider.tsx'

/** What the application hands to UI that several of its pages share. */
type UiEnvironmentValue = {
  locale: string
  /** The application's own translations, by its own keys. */
  translate: (key: string, values?: Record<string, string | number>) => string
  /** The element into which shared overlays are placed. */
  overlayContainer?: HTMLElement | null
  /** Whether shared dialogs are modal; they are unless this says false. */
  modalDialogs?: boolean
}

export const UiEnvironmentContext = createContext<UiEnvironmentValue | undefined>(undefined)

export function UiEnvironment({ children, ...environment }: UiEnvironmentValue & { children?: ReactNode }) {
  return (
    <ComponentLocaleProvider locale={environment.locale}>
      <UiEnvironmentContext value={environment}>{children}</UiEnvironmentContext>
    </ComponentLocaleProvider>
  )
}

/** The application's translate function and language, for shared UI. Kit components use `useTranslator`. */
export function useTranslation(): { t: UiEnvironmentValue['translate']; lang: string } {
  const environment = useContext(UiEnvironmentContext)
  if (!environment) throw new Error('Shared UI requires an explicit locale and translation provider')
  return { t: environment.translate, lang: environment.locale }
}

export function useOverlayContainer(): HTMLElement | undefined {
  return useContext(UiEnvironmentContext)?.overlayContainer ?? undefined
}

export function useModalDialogs(): boolean {
  return useContext(UiEnvironmentContext)?.modalDialogs ?? true
}
