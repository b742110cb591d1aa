/**
 * Supplies the Vietnamese texts for choosing pictures and saving covers. One message limits the
 * file to 15 MB, the other the picture to 10 MB and 20 megapixels, a size that 5000 × 4000 just
 * reaches.
 */
export const media = {
  'reference.imagePicker.upload': 'Chọn ảnh',
  'reference.imagePicker.remove': 'Gỡ ảnh',
  'reference.imagePicker.empty': 'Chưa có ảnh',
  'media.cover': 'Bìa',
  'media.chooseFailed': 'Không thể dùng ảnh này. Vui lòng thử lại sau.',
  'media.unsupported': 'Không dùng được tệp này. Vui lòng chọn ảnh PNG, JPG hoặc WebP.',
  'media.fileTooLarge': 'Ảnh quá lớn. Tối đa 15 MB.',
  'media.imageTooLarge': 'Ảnh quá lớn. Tối đa 10 MB và 20 megapixel.',
  'media.coverFailed': 'Không thể lưu bìa. Vui lòng thử lại hoặc gỡ ảnh.',
  'media.novelWithoutCover': 'Không lưu được bìa. Bạn có thể chọn lại trong “{menu}”.',
}
