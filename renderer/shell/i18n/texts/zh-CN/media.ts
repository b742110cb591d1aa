/**
 * Chinese texts for choosing pictures and covers. The size, pixel and format limits are written
 * out, so they must follow the real ones.
 */
export const media = {
  'reference.imagePicker.upload': '选择图片',
  'reference.imagePicker.remove': '移除图片',
  'reference.imagePicker.empty': '还没有图片',
  'media.cover': '封面',
  'media.chooseFailed': '无法使用这张图片，请稍后重试。',
  'media.unsupported': '无法使用这个文件。请选择 PNG、JPG 或 WebP 图片。',
  'media.fileTooLarge': '图片太大了，最多 15 MB。',
  'media.imageTooLarge': '图片太大了，最多 10 MB、2000 万像素。',
  'media.coverFailed': '无法保存封面。请重试，或先移除图片。',
  'media.novelWithoutCover': '封面没能保存。可以在「{menu}」里重新选一张。',
}
