/*
 * Carries the English texts for setting up model providers: the list, the dialog with its fields
 * and hints, deletion, and the connection test. The keys are compared with the zh-CN table when
 * compiling, so a new field or test result needs its text in both. Several texts state rules that
 * are enforced elsewhere, such as which addresses are accepted; they inform the user and check
 * nothing themselves, so a change to such a rule has to be carried over here by hand.
 */
import type { models as source } from '../zh-CN/models.ts'

/**
 * The effort and test keys end in a value's name, so renaming one breaks a lookup built from that
 * name. Context window and longest answer differ: the first has a text asking for it to be filled
 * in, the second may be left empty. The apiKeyElsewhere text rests on a key belonging to one
 * address, so a changed address calls for a new key. Each test text names a cause and mostly a
 * remedy; refused shows the bare status, so 418 reads “The server refused the request (status
 * 418).” The name in deleteConsequence already stands in quotation marks.
 */
export const models = {
  'settings.models.addTextModel': 'Add provider',
  'settings.models.noTextModels': 'No model provider yet. The AI assistant needs one to answer.',
  'settings.models.loadFailed': 'The model providers could not be loaded.',
  'settings.models.apiKeySaved': 'API Key saved',
  'settings.models.apiKeyNotSaved': 'No API Key yet',
  'settings.models.loginPromptTitle': 'Sign in to set up a model',
  'settings.models.loginPromptBody':
    'Model providers and their API Keys belong to your account and stay on this computer.',
  'settings.models.loginPromptAction': 'Sign in',
  'settings.models.dialogTitle': 'Model provider',
  'settings.models.draftTextModel': 'My model',
  'settings.models.name': 'Name',
  'settings.models.type': 'Type',
  'settings.models.type.openAiCompatible': 'OpenAI-compatible',
  'settings.models.type.custom': 'Custom',
  'settings.models.baseUrl': 'Address',
  'settings.models.addressRefused':
    'This address can’t be used. It must begin with https; http works only for a server on this computer.',
  'settings.models.apiKey': 'API Key',
  'settings.models.apiKeyReplace': 'Saved. Type to replace it',
  'settings.models.apiKeyAnyWord': 'A server without keys takes any word.',
  'settings.models.apiKeyElsewhere':
    'The saved API Key belongs to the earlier address. Please enter one for this address.',
  'settings.models.model': 'Model',
  'settings.models.apiMode': 'Request format',
  'settings.models.contextWindow': 'Context window',
  'settings.models.contextWindowHelp':
    'How many tokens the model can read at once. Its provider names the number.',
  'settings.models.contextWindowTokensRequired': 'Please fill in the context window.',
  'settings.models.maxTokens': 'Longest answer',
  'settings.models.maxTokensHelp': 'The most tokens in one answer. Leave it empty to let the model decide.',
  'settings.models.noLimit': 'No limit',
  'settings.models.reasoningEffort': 'Reasoning effort',
  'settings.models.effort.none': 'None',
  'settings.models.effort.minimal': 'Minimal',
  'settings.models.effort.low': 'Low',
  'settings.models.effort.medium': 'Medium',
  'settings.models.effort.high': 'High',
  'settings.models.effort.xhigh': 'Very high',
  'settings.models.effort.max': 'Maximum',
  'settings.models.supportVisual': 'Can look at pictures',
  'settings.models.saveFailed': 'Not saved. Please check name, address and model.',
  'settings.models.delete': 'Delete provider',
  'settings.models.deleteQuestion': 'Delete this provider?',
  'settings.models.deleteConsequence':
    '“{name}” and its API Key will be deleted from this computer. Your conversations stay.',
  'settings.models.deleteFailed': 'It could not be deleted. Please try again.',
  'settings.models.testConnection': 'Test connection',
  'settings.models.testConnectionFailed': 'The test could not be run. Please try again.',
  'settings.models.test.connected': 'Connected',
  'settings.models.test.savedSettings': 'tested as it is saved',
  'settings.models.test.keyRequired': 'The API Key is missing.',
  'settings.models.test.keyStoreLocked':
    'The system’s key store is locked, so the API Key can’t be read. Unlock it and try again.',
  'settings.models.test.incomplete': 'Please fill in name, address and model.',
  'settings.models.test.unreachable':
    'Nobody answers at this address. Check the address and your network, and whether the server is running.',
  'settings.models.test.keyRefused': 'The server doesn’t accept this API Key.',
  'settings.models.test.accessDenied': 'Your account there may not use this model.',
  'settings.models.test.modelUnknown':
    'The server answers but doesn’t know this model. Check the model’s name and the address.',
  'settings.models.test.quotaExhausted':
    'The connection works, but your credit with the provider is used up.',
  'settings.models.test.busy': 'The server is busy. Please try again later.',
  'settings.models.test.serverFault': 'The server has a fault. Please try again later.',
  'settings.models.test.notUnderstood':
    'The server doesn’t understand the request. Try the other request format.',
  'settings.models.test.refused': 'The server refused the request (status {status}).',
} satisfies Record<keyof typeof source, string>
