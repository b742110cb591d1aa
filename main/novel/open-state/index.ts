// Where an author left each novel. It belongs to this device and never travels.
export { getProjectOpenState, markProjectOpened, updateProjectOpenState } from './open-state.ts'
