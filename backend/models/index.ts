export type { Answer, ChatMessage, ModelRequest, ModelScript } from './script.ts'
export type { AskedRequest } from './scripted-model.ts'
export { type ModelServer, startModelServer } from './server.ts'
