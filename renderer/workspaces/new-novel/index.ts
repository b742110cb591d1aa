export { ImagePickerPreview } from './cover-picker/image-picker-preview.tsx'
export { type StagedImageChoice, useStagedImage } from './cover-picker/use-staged-image.ts'
export { CreateNovelModal } from './create-novel-modal.tsx'
export { EditNovelDialog } from './edit-novel-dialog.tsx'
