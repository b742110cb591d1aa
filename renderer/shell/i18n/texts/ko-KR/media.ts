/**
 * Korean texts for picking a picture or cover and for its failures; the size limits are fixed
 * words, and 에서 after {menu} fits any menu name.
 */
export const media = {
  'reference.imagePicker.upload': '이미지 선택',
  'reference.imagePicker.remove': '이미지 빼기',
  'reference.imagePicker.empty': '아직 이미지가 없습니다',
  'media.cover': '표지',
  'media.chooseFailed': '이미지를 가져올 수 없습니다. 잠시 후 다시 시도하세요.',
  'media.unsupported': '이 파일은 사용할 수 없습니다. PNG, JPG, WebP 이미지를 선택하세요.',
  'media.fileTooLarge': '이미지가 너무 큽니다. 최대 15MB입니다.',
  'media.imageTooLarge': '이미지가 너무 큽니다. 최대 10MB, 2000만 화소입니다.',
  'media.coverFailed': '표지를 저장할 수 없습니다. 다시 시도하거나 이미지를 빼세요.',
  'media.novelWithoutCover': '표지를 저장하지 못했습니다. ‘{menu}’에서 다시 고를 수 있습니다.',
}
