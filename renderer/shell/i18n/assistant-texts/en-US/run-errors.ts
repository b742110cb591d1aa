/*
 * Explains in English why a run of the assistant ended without a full answer. Each key stands for
 * one cause, and the zh-CN table sets which causes exist, so a cause added there fails type
 * checking until it has a text here. Most texts go on to say what the user can do next.
 */
import type { runErrors as source } from '../zh-CN/run-errors.ts'

/**
 * The advice depends on the cause: a busy service asks for patience, a refused key sends the user
 * to Settings, and a spent length or run limit suggests sending “Continue”. Texts saying that
 * written words or saved changes stay are promises about what was kept, so they hold only while
 * such a run keeps its partial result. The quote entry merely wraps a value: “Stop” goes in bare
 * and comes out in quotation marks, so the caller must not add its own.
 */
export const runErrors = {
  'ai.assistant.runError.outputLimit':
    'The answer reached the model’s length limit. What is written stays; send “Continue” for the rest.',
  'ai.assistant.runError.contentFiltered':
    'The model provider held back the rest of the answer. What is written stays.',
  'ai.assistant.runError.emptyAnswer': 'The model gave no answer. Please try again.',
  'ai.assistant.runError.unusableAnswer':
    'The model’s answer could not be used. Try again, or pick another model.',
  'ai.assistant.runError.answerBrokeOff':
    'The answer kept breaking off. What is written stays. Please try again.',
  'ai.assistant.runError.quotaExhausted':
    'Your credit with the model provider is used up. Top it up, or pick another model in Settings.',
  'ai.assistant.runError.contextTooLong':
    'This conversation is too long for the chosen model. Start a new one, or pick a model with more context.',
  'ai.assistant.runError.contextTooSmall':
    'The chosen model can’t read enough at once for the assistant. Pick a model with more context.',
  'ai.assistant.runError.modelUnavailable':
    'The chosen model isn’t available. Check its name and address in Settings.',
  'ai.assistant.runError.schedulerExhausted':
    'The service has no capacity left right now. Please try again later.',
  'ai.assistant.runError.serverBusy': 'The service is busy. Please try again later.',
  'ai.assistant.runError.providerUnavailable':
    'The model provider is having trouble. Please try again later.',
  'ai.assistant.runError.unreachable':
    'Unable to reach the model provider. Check your connection and the address in Settings.',
  'ai.assistant.runError.accessDenied':
    'The model provider refused this request. Check that your account may use this model.',
  'ai.assistant.runError.authenticationRequired':
    'The model provider doesn’t accept your API Key. Check it in Settings.',
  'ai.assistant.runError.invalidRequest': 'The model provider could not handle this request.',
  'ai.assistant.runError.budgetExhausted':
    'This run has done as much as it may. Saved changes stay; send “Continue” to go on.',
  'ai.assistant.runError.saveFailed':
    'The answer could not be saved on this computer. Check your disk space and try again.',
  'ai.assistant.runError.questionUnanswered': 'The AI assistant didn’t answer its question in time.',
  'ai.assistant.runError.requestFailed': 'The request failed. Please try again.',
  'ai.assistant.runError.quote': '“{said}”',
} satisfies Record<keyof typeof source, string>
