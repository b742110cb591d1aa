/**
 * Japanese texts for choosing a picture or cover and for the ways that can fail; the 15 MB, 10 MB
 * and 20-million-pixel limits are fixed words, and {menu} is a slot.
 */
export const media = {
  'reference.imagePicker.upload': '画像を選ぶ',
  'reference.imagePicker.remove': '画像を外す',
  'reference.imagePicker.empty': '画像はまだありません',
  'media.cover': '表紙',
  'media.chooseFailed': '画像を取り込めませんでした。しばらくしてからもう一度お試しください。',
  'media.unsupported': 'このファイルは使えません。PNG、JPG、WebPの画像を選んでください。',
  'media.fileTooLarge': '画像が大きすぎます。上限は15 MBです。',
  'media.imageTooLarge': '画像が大きすぎます。上限は10 MB、2000万画素です。',
  'media.coverFailed': '表紙を保存できませんでした。もう一度試すか、画像を外してください。',
  'media.novelWithoutCover': '表紙を保存できませんでした。「{menu}」で選び直せます。',
}
