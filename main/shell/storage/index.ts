// What the program keeps on this computer, and how it gives room back.
export { registerLocalStorageHandlers } from './handlers.ts'
export { startStorageMaintenance } from './maintenance.ts'
