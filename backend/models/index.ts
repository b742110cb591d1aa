export { type Answer, callOf, type ChatMessage, type ModelScript, resultOf } from './script.ts'
export { type ModelServer, startModelServer } from './server.ts'
