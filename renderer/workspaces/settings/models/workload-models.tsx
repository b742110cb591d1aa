/*
 * Draws a settings row for each workload profile, with a menu for choosing its model and a link
 * that takes the choice back. Both go through setWorkloadModelOverride, where a provider id sets
 * the override and null removes it. The rows keep no copy of the choice; what they show is derived
 * from the profiles and providers that the hooks deliver.
 */
import type { WorkloadProfileState } from '../../../../shared/models/records.ts'
import { Button } from '../../../kit/index.ts'
import {
  ModelMenu,
  servingModel,
  useComposerModelControls,
  useModelProviders,
  useWorkloadModels,
} from '../../../models/index.ts'
import { quillVane, StatusMessage, useAction, useTranslation } from '../../../shell/index.ts'
import { SettingsRow } from '../layout/settings-row.tsx'

/** Which model does what, and the way back to what is recommended. */
export function WorkloadModels() {
  const { value: profiles } = useWorkloadModels()
  // Nothing is drawn until the profiles are there.
  return profiles?.map((state) => <ProfileRow key={state.profile} state={state} profiles={profiles} />)
}

/**
 * Keyed by the source of the profile. The text is used only if some model serves the profile;
 * otherwise the row says that there is none.
 */
const CHOSEN_BY = {
  override: 'settings.models.workload.override',
  recommendation: 'ai.assistant.composer.modelRecommended',
  none: 'settings.models.workload.notChosen',
} as const

interface ProfileRowProps {
  state: WorkloadProfileState
  /**
   * The full list, because servingModel takes it along with the profile.
   */
  profiles: readonly WorkloadProfileState[]
}

function ProfileRow({ state, profiles }: ProfileRowProps) {
  const { t } = useTranslation()
  const { profile, source, options, recommendedId } = state
  const { value: providers = [] } = useModelProviders()
  // Keeps the providers that this profile names as an active option. Until the providers are
  // loaded the list is empty, and so is what the menu is built from.
  const modelProviders = providers.filter(({ id }) =>
    options.some(({ providerId, isActive }) => providerId === id && isActive),
  )
  const controls = useComposerModelControls({ modelProviders, recommendedId, t })
  const selection = useAction(
    (providerId: string) => quillVane.setWorkloadModelOverride({ profile, providerId }),
    'settings.models.saveFailed',
  )
  // The link is labelled 'restore' if there is a recommendation and all options come from the
  // gateway, and 'takeBack' otherwise. The call is the same in both cases.
  const restoring = useAction(
    () => quillVane.setWorkloadModelOverride({ profile, providerId: null }),
    'settings.models.workload.restoreFailed',
  )
  const serving = servingModel(profiles, profile)
  /** Without a choice, an author's own server comes first. */
  const takesRecommended = recommendedId !== null && options.every(({ source: from }) => from === 'gateway')
  // There is room for one message, so a failed choice goes before a failed reset.
  const error = selection.error ?? restoring.error
  // With source 'none' a single option reads as the only one, while three options read as not
  // chosen. An override keeps its own text even if it is the only option.
  const chosenBy =
    source === 'none' && options.length === 1 ? 'settings.models.workload.onlyOne' : CHOSEN_BY[source]
  return (
    <SettingsRow
      label={t(`settings.models.workload.${profile}`)}
      description={t(`settings.models.workload.${profile}Desc`)}
      // The label stands beside the field, not beside the note under it.
      className="items-start [&>:first-child]:pt-1.5"
      control={
        <div className="w-55">
          {serving && (
            <ModelMenu
              alignment="end"
              // It stands among fields, and looks like one.
              button={{
                variant: 'ghost',
                className:
                  'w-full justify-start border border-(--color-border-emphasized) px-2.5 font-normal text-(--color-text-primary) *:last:ms-auto',
              }}
              options={controls.modelMenuOptions}
              selectedId={serving.providerId}
              onSelect={(id) => void selection.run(id)}
              onSelectReasoning={(id, value) => {
                // Picking an effort also picks the model it belongs to. The two calls are started
                // together, and neither waits for the other.
                void controls.handleReasoningEffortSelect(id, value)
                void selection.run(id)
              }}
            />
          )}
          <div className="mt-1 flex items-center justify-between text-sm leading-5 text-(--color-text-secondary)">
            {t(serving ? chosenBy : 'settings.models.workload.noModel')}
            {source === 'override' && (
              <Button
                variant="link"
                size="sm"
                label={t(`settings.models.workload.${takesRecommended ? 'restore' : 'takeBack'}`)}
                isLoading={restoring.isPending}
                onClick={() => void restoring.run()}
              />
            )}
          </div>
          {error && <StatusMessage tone="error">{error}</StatusMessage>}
        </div>
      }
    />
  )
}
