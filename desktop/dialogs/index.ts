export { chooseFiles } from './file-choice.ts'
export { showMessage } from './message-box.ts'
export { chooseSavePath } from './save-path.ts'
