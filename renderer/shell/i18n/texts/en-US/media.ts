/**
 * Words the choosing of pictures and covers, with a text for each way it can fail. The two size
 * texts state different limits: a 12 MB picture is under the 15 MB one but over the 10 MB one.
 */
export const media = {
  'reference.imagePicker.upload': 'Choose a picture',
  'reference.imagePicker.remove': 'Remove picture',
  'reference.imagePicker.empty': 'No picture yet',
  'media.cover': 'Cover',
  'media.chooseFailed': 'Unable to use this picture. Please try again.',
  'media.unsupported': 'This file can’t be used. Choose a PNG, JPG or WebP picture.',
  'media.fileTooLarge': 'The picture is too large. The limit is 15 MB.',
  'media.imageTooLarge': 'The picture is too large. The limit is 10 MB and 20 megapixels.',
  'media.coverFailed': 'Unable to save the cover. Please try again, or remove the picture.',
  'media.novelWithoutCover': 'The cover could not be saved. You can choose one again under “{menu}”.',
}
