// Writing by speaking.
export { hush, onHush } from './hush.ts'
export { VoiceMic } from './voice-mic.tsx'
