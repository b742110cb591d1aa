export type { Answer, ChatMessage, ModelRequest, ModelScript } from './script.ts'
export { type AskedRequest, type ModelServer, startModelServer } from './server.ts'
