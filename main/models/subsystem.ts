import type { Subsystem } from '../runtime/index.ts'
import { registerProviderHandlers } from './requests.ts'

export const modelsSubsystem: Subsystem = { registerProviderHandlers }
