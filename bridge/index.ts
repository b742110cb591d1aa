// Runs in every page before the page's own code and gives it its one way to the main process.

import type { HostConnection } from '../shared/host-connection.ts'
import { createQuillVaneApi } from './api.ts'

declare const hostConnection: HostConnection

Object.defineProperty(globalThis, 'quillVane', {
  value: createQuillVaneApi(hostConnection),
  enumerable: true,
})
