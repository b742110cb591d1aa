export {
  type Answer,
  callOf,
  type ChatMessage,
  type ModelRequest,
  type ModelScript,
  resultOf,
} from './script.ts'
export type { AskedRequest } from './scripted-model.ts'
export { type ModelServer, startModelServer } from './server.ts'
