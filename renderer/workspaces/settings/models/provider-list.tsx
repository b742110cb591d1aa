/*
 * Lists the providers whose source is 'local' and opens the dialog for the one that is clicked.
 * Someone who is not signed in gets a row that leads to the sign-in instead. Until the list is
 * there, nothing is drawn, or an error with a retry if loading failed. Each row reports its whole
 * provider upwards, and the record kept there decides whether the dialog is open.
 */
import { KeyRound } from 'lucide-react'
import { useState } from 'react'
import type { ModelProvider } from '../../../../shared/models/records.ts'
import { Button, Icon, List, ListItem, VisuallyHidden } from '../../../kit/index.ts'
import { getBrandIcon, useModelProviders } from '../../../models/index.ts'
import { ErrorState, Tooltip, useAppModalsStore, useAuthStore, useTranslation } from '../../../shell/index.ts'
import { SettingsRow } from '../layout/settings-row.tsx'
import { ModelProviderFormDialog } from './provider-dialog.tsx'
import { providerTypeLabel } from './type-labels.ts'

/** The servers that answer the author's questions. */
export function ModelProviderSettings() {
  const { t } = useTranslation()
  const isAuthenticated = useAuthStore((auth) => auth.isAuthenticated)
  const { value, error, refresh } = useModelProviders()
  // Providers from other sources are not listed, but they still decide the wording when no local
  // one exists: with two others the text is onlyOfferedModels, with none at all it is
  // noTextModels.
  const providers = value?.filter(({ source }) => source === 'local')
  // Undefined means closed. The dialog is mounted anew at each opening, so its form starts from
  // the record that was clicked.
  const [edited, setEdited] = useState<ModelProvider>()

  // The early returns have to stay below the hooks, which React needs to run in the same order on
  // each render.
  if (!isAuthenticated) return <SignInRow />
  // The error is looked at only while there is no list, so one that is already present stays on
  // show if an error is reported.
  if (!providers) {
    return error === undefined ? null : (
      <ErrorState retry={refresh}>{t('settings.models.loadFailed')}</ErrorState>
    )
  }
  return (
    <>
      {providers.length === 0 && (
        <p className="border-t border-(--color-border) py-4 text-(--color-text-secondary)">
          {t(value?.length ? 'settings.models.onlyOfferedModels' : 'settings.models.noTextModels')}
        </p>
      )}
      {providers.length > 0 && (
        <List
          hasDividers
          density="balanced"
          className="border-b-0"
          aria-label={t('settings.models.textModels')}
        >
          {providers.map((provider) => (
            <ProviderListItem key={provider.id} provider={provider} onEdit={setEdited} />
          ))}
        </List>
      )}
      {edited && <ModelProviderFormDialog provider={edited} onClose={() => setEdited(undefined)} />}
    </>
  )
}

interface ProviderListItemProps {
  provider: ModelProvider
  onEdit: (provider: ModelProvider) => void
}

function ProviderListItem({ provider, onEdit }: ProviderListItemProps) {
  const { t } = useTranslation()
  const { name, type, defaultModel, hasApiKey } = provider
  // Destructuring a string takes its first code point, so an emoji is not cut in half. An empty
  // name gives undefined.
  const [initial] = name
  return (
    <ListItem
      label={name}
      description={`${providerTypeLabel(type, t)} · ${defaultModel}`}
      onClick={() => onEdit(provider)}
      className="rounded-(--radius-inner) px-0 outline-offset-2"
      startContent={
        <span
          aria-hidden="true"
          className="manuscript uppercase flex size-7 shrink-0 items-center justify-center rounded-(--radius-inner) bg-(--color-background-muted) font-semibold text-(--color-icon-secondary)"
        >
          {getBrandIcon(name, defaultModel, type, initial)}
        </span>
      }
      endContent={
        hasApiKey ? (
          <Tooltip content={t('settings.models.apiKeySaved')}>
            <span>
              <Icon icon={KeyRound} color="success" />
              <VisuallyHidden>{t('settings.models.apiKeySaved')}</VisuallyHidden>
            </span>
          </Tooltip>
        ) : (
          <span className="flex items-center gap-2 text-sm text-(--color-text-secondary)">
            {t('settings.models.apiKeyNotSaved')}
            <Icon icon={KeyRound} />
          </span>
        )
      }
    />
  )
}

/**
 * Needs no callback: once isAuthenticated changes in the store, ModelProviderSettings renders
 * again and shows the list in its place.
 */
function SignInRow() {
  const { t } = useTranslation()
  const openAuthModal = useAppModalsStore((modals) => modals.openAuthModal)
  return (
    <SettingsRow
      label={t('settings.models.loginPromptTitle')}
      description={t('settings.models.loginPromptBody')}
      control={
        <div>
          <Button
            variant="primary"
            label={t('settings.models.loginPromptAction')}
            onClick={() => openAuthModal()}
          />
        </div>
      }
    />
  )
}
