import { IPC_ERROR_TOKENS } from '../../shared/requests/index.ts'
import { AppIpcError } from '../ipc/index.ts'
import { ModelRunError } from './transport/failure.ts'

/** Pages have a text for each reason; what the provider or the model has said stands beside it. */
export function modelFailureForPages(error: unknown): unknown {
  if (!(error instanceof ModelRunError)) return error
  const { code: reason, message, isQuote } = error
  return new AppIpcError('MODEL_FAILED', IPC_ERROR_TOKENS.provider, {
    reason,
    ...(isQuote && { said: message }),
  })
}
