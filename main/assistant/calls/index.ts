// What every tool call stands on, whichever tool it is.
export { callPorts, connectCallPorts } from './ports.ts'
