/*
 * Holds the catalogue of settings sections from which the workspace draws both its tabs and its
 * search results. Each entry joins translation keys, which the search reads as plain data, with
 * views whose code arrives through dynamic imports. Sections of one area share a loader, and some
 * loaders also wait for the assistant texts before they hand over a component. The exported list
 * is the catalogue sorted by tab: the order of SETTINGS_TABS comes first, then the order of the
 * entries. The grouping of search hits merges neighbours only and therefore relies on that order.
 */
import type { AppPreferences } from '../../../shared/preferences/index.ts'
import { lateView, type LateView, loadAssistantTexts, type MessageKey } from '../../shell/index.ts'
import { SETTINGS_TABS, type SettingsTabId } from './tabs.ts'

/** One searchable unit of the settings, with the component that draws its controls. */
export interface SettingsSection {
  /**
   * Serves as the React key of the section and as the id of its SettingsGroup, so two entries must
   * not share one.
   */
  id: string
  /**
   * Decides where the section stands, and whether it appears at all: SETTINGS_SECTIONS is built by
   * walking SETTINGS_TABS, so a tab missing from that list would take its sections with it, in the
   * search too. The value 'account' also puts the section behind the account gate.
   */
  tab: SettingsTabId
  labelKey: MessageKey
  /**
   * Drawn without props, so the component has to fetch its own state, for example from a store.
   * The workspace draws a list of sections only once these views and their Actions have settled,
   * so one slow import holds back its whole list.
   */
  Controls: LateView<object>
  /** Beside the heading. */
  Actions?: LateView<object>
  /**
   * Passed to the group as its description and searched along with the path and the keywords, so
   * rewording the text also changes which queries find the section.
   */
  descriptionKey?: MessageKey
  /** Further words under which authors look for it. */
  keywordsKey?: MessageKey
  /** Where it holds, when a section of the same name holds elsewhere. */
  scopeKey?: MessageKey
  /** Its only row says what the heading says, so the heading is not drawn. */
  isSelfTitled?: boolean
  /** Signed out there is nothing to choose. */
  needsAccount?: boolean
  /** The preferences that it changes: it waits until they are loaded, and says when one was not saved. */
  preferences?: readonly (keyof AppPreferences)[]
}

/** A new section is one more entry here. */
const SECTIONS: readonly SettingsSection[] = [
  {
    id: 'theme',
    tab: 'general',
    labelKey: 'settings.theme',
    keywordsKey: 'settings.theme.keywords',
    Controls: lateView(async () => (await import('./sections/theme-section.tsx')).ThemeSection),
  },
  {
    id: 'language',
    tab: 'general',
    labelKey: 'settings.languageSection',
    keywordsKey: 'settings.language.keywords',
    Controls: lateView(async () => (await import('./sections/language-section.tsx')).LanguageSection),
  },
  {
    id: 'daily_goal',
    tab: 'general',
    labelKey: 'settings.dailyGoal',
    keywordsKey: 'settings.dailyGoal.keywords',
    isSelfTitled: true,
    preferences: ['dailyWordTarget'],
    Controls: lateView(async () => (await import('./sections/daily-goal-section.tsx')).DailyGoalSection),
  },
  {
    id: 'shortcuts',
    tab: 'general',
    labelKey: 'shortcuts.title',
    keywordsKey: 'shortcuts.keywords',
    needsAccount: true,
    preferences: ['keymapOverrides'],
    Controls: lateView(async () => (await loadGeneral()).KeyboardShortcutsSettings),
  },
  {
    id: 'writing_pet',
    tab: 'general',
    labelKey: 'pets.title',
    keywordsKey: 'pets.keywords',
    needsAccount: true,
    Controls: lateView(async () => (await loadPet()).PetSettings),
    Actions: lateView(async () => (await loadPet()).ResetPetPosition),
  },
  {
    id: 'tour',
    tab: 'general',
    labelKey: 'tour.settings.title',
    keywordsKey: 'tour.settings.keywords',
    isSelfTitled: true,
    Controls: lateView(async () => (await loadGeneral()).FeatureTourSection),
  },
  {
    id: 'about',
    tab: 'general',
    labelKey: 'settings.about.action',
    keywordsKey: 'settings.about.keywords',
    isSelfTitled: true,
    Controls: lateView(async () => (await loadGeneral()).AboutSection),
  },
  {
    id: 'negative_words',
    tab: 'writing',
    labelKey: 'textLint.category.avoid',
    descriptionKey: 'textLint.avoid.description',
    keywordsKey: 'textLint.settings.keywords',
    Controls: lateView(async () => (await import('./writing/index.ts')).NegativeWordListSettings),
  },
  {
    id: 'lint_lens',
    tab: 'writing',
    labelKey: 'textLint.settings.check',
    descriptionKey: 'textLint.card.advisory',
    keywordsKey: 'textLint.settings.keywords',
    preferences: ['lintSensitivity', 'customBannedWords'],
    Controls: lateView(async () => (await import('./writing/index.ts')).LintLensSettings),
  },
  {
    id: 'muted_hints',
    tab: 'writing',
    labelKey: 'textLint.muted.title',
    descriptionKey: 'textLint.muted.description',
    keywordsKey: 'textLint.settings.keywords',
    Controls: lateView(async () => (await import('./writing/index.ts')).MutedHintsSettings),
  },
  {
    id: 'consistency_review',
    tab: 'writing',
    labelKey: 'settings.consistencyReview.title',
    keywordsKey: 'settings.consistencyReview.keywords',
    isSelfTitled: true,
    preferences: ['consistencyReviewEnabled'],
    Controls: lateView(async () => (await import('./writing/index.ts')).ConsistencyReviewSettings),
  },
  {
    id: 'models',
    tab: 'ai',
    labelKey: 'settings.models.textModels',
    keywordsKey: 'settings.models.keywords',
    Controls: lateView(async () => (await loadModels()).ModelProviderSettings),
    Actions: lateView(async () => (await loadModels()).AddProvider),
  },
  {
    id: 'model-workloads',
    tab: 'ai',
    labelKey: 'settings.models.workloads',
    keywordsKey: 'settings.models.workloads.keywords',
    needsAccount: true,
    Controls: lateView(async () => (await loadModels()).WorkloadModels),
  },
  {
    id: 'skills_entry',
    tab: 'ai',
    labelKey: 'settings.skills.sectionTitle',
    keywordsKey: 'settings.skills.keywords',
    isSelfTitled: true,
    Controls: lateView(async () => (await import('./sections/skills-entry-section.tsx')).SkillsEntrySection),
  },
  {
    id: 'ai_memory',
    tab: 'ai',
    labelKey: 'settings.aiMemory.heading',
    keywordsKey: 'settings.aiMemory.keywords',
    preferences: ['globalMemoryEnabled'],
    Controls: lateView(async () => (await loadAssistantSettings()).UserMemorySettings),
  },
  {
    id: 'ai_session',
    tab: 'ai',
    labelKey: 'settings.aiSession.heading',
    keywordsKey: 'settings.aiSession.keywords',
    preferences: ['showContextUsage', 'aiSessionLimit'],
    Controls: lateView(async () => (await loadAssistantSettings()).AiSessionSettings),
  },
  {
    id: 'account_identity',
    tab: 'account',
    labelKey: 'settings.account.identity',
    keywordsKey: 'settings.account.keywords',
    isSelfTitled: true,
    Controls: lateView(async () => (await loadAccount()).AccountIdentitySection),
  },
  {
    id: 'account_linked',
    tab: 'account',
    labelKey: 'settings.account.linkedTitle',
    keywordsKey: 'settings.account.linkedKeywords',
    Controls: lateView(async () => (await loadAccount()).AccountLinkedAccountsSection),
  },
  {
    id: 'cloud_sync',
    tab: 'account',
    labelKey: 'settings.cloudSync',
    keywordsKey: 'settings.cloudSync.keywords',
    isSelfTitled: true,
    preferences: ['cloudSyncEnabled'],
    Controls: lateView(async () => (await import('./sections/cloud-sync-section.tsx')).CloudSyncSection),
  },
  {
    id: 'account_deletion',
    tab: 'account',
    labelKey: 'settings.accountDeletion.title',
    keywordsKey: 'settings.accountDeletion.keywords',
    isSelfTitled: true,
    Controls: lateView(async () => (await loadAccount()).AccountDeletionSection),
  },
  {
    id: 'updates',
    tab: 'local',
    labelKey: 'updates.sectionTitle',
    keywordsKey: 'updates.keywords',
    preferences: ['autoUpdateEnabled'],
    Controls: lateView(async () => (await loadDevice()).UpdateSettings),
    Actions: lateView(async () => (await loadDevice()).CheckForUpdates),
  },
  {
    id: 'local_storage',
    tab: 'local',
    labelKey: 'settings.storage.title',
    keywordsKey: 'settings.storage.keywords',
    Controls: lateView(async () => (await loadDevice()).LocalStorageSection),
  },
  {
    id: 'local_data_dir',
    tab: 'local',
    labelKey: 'settings.localDataDir.title',
    keywordsKey: 'settings.localDataDir.keywords',
    isSelfTitled: true,
    Controls: lateView(async () => (await loadDevice()).LocalDataDirectorySection),
  },
  {
    id: 'data_reset',
    tab: 'local',
    labelKey: 'settings.dataReset.title',
    descriptionKey: 'settings.dataReset.description',
    keywordsKey: 'settings.dataReset.keywords',
    isSelfTitled: true,
    Controls: lateView(async () => (await loadDevice()).LocalDataResetSection),
  },
]

/**
 * These constants get their value only after SECTIONS has been built. The callbacks above may
 * still name them, because they read them when they run, not when they are created. A callback
 * that ran while the catalogue was being built would fail on an uninitialised constant. The
 * function declarations further down are hoisted and have no such limit.
 */
const loadGeneral = () => import('./general/index.ts')
/**
 * Shared by the identity, linked accounts and deletion sections. Importing the same module again
 * yields the same instance, so the shared loader does not load it three times.
 */
const loadAccount = () => import('./account/index.ts')
/**
 * Serves the whole local tab, including the button beside the updates heading.
 */
const loadDevice = () => import('./device/index.ts')

/**
 * Used for both the controls and the action of the pet section, so either of them waits for the
 * module and the texts.
 */
async function loadPet() {
  // The two loads run side by side, and the component is handed over only when both are done, so
  // it cannot be drawn ahead of the texts. Only the module is kept from the result. If either load
  // fails, the whole promise rejects and the view gets no component.
  const [pet] = await Promise.all([import('./general/pet-section.tsx'), loadAssistantTexts()])
  return pet
}

/**
 * The same pairing for the model sections: the provider list, its add button and the workloads
 * wait for the assistant texts too. A new section from this module should go through here, not
 * through a bare import.
 */
async function loadModels() {
  const [models] = await Promise.all([import('./models/index.ts'), loadAssistantTexts()])
  return models
}

/**
 * The memory and session sections come from here, again only after the assistant texts have
 * loaded.
 */
async function loadAssistantSettings() {
  const [settings] = await Promise.all([import('./assistant/index.ts'), loadAssistantTexts()])
  return settings
}

/** Tab by tab, in the order in which the sections stand on their tab. */
export const SETTINGS_SECTIONS: readonly SettingsSection[] = SETTINGS_TABS.flatMap(({ id }) =>
  SECTIONS.filter(({ tab }) => tab === id),
)
