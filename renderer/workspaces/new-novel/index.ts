export { CreateNovelModal } from './create-novel-modal.tsx'
