/*
 * Supplies the Vietnamese texts for the feature tour, the advice on better assistant writing and
 * the writing pets. Its keys must match those of the zh-CN section exactly.
 */
import type { guide as source } from '../zh-CN/guide.ts'

/**
 * The number of steps in tour.settings.desc is written out as "Năm", so a tour of another length
 * needs a new text. The aiQuality entries follow the order announced in
 * tour.aiQuality.settings.desc: rules, skills, material, outline, foreshadowing.
 */
export const guide = {
  'tour.help.aria': 'Giới thiệu trang này',
  'tour.settings.title': 'Tham quan tính năng',
  'tour.settings.desc': 'Năm bước, từ kệ sách đến cài đặt.',
  'tour.settings.action': 'Bắt đầu',
  'tour.settings.keywords': 'hướng dẫn trợ giúp giới thiệu',
  'tour.aiQuality.title': 'Để trợ lý viết hay hơn',
  'tour.aiQuality.settings.desc': 'Quy tắc, kỹ năng, tư liệu, dàn ý và phục bút, mỗi thứ một câu.',
  'tour.aiQuality.settings.action': 'Mở',
  'aiQuality.rules': 'Ngôi kể, góc nhìn, điều không được viết: trợ lý giữ đúng trong từng câu.',
  'aiQuality.skills': 'Ghi lại một cách viết một lần, về sau không phải nói lại.',
  'aiQuality.assets': 'Trước khi viết về ai, trợ lý đọc thiết lập cốt lõi của người đó.',
  'aiQuality.outline': 'Trợ lý đọc dàn ý trước khi viết chương và biết truyện sẽ đi về đâu.',
  'aiQuality.foreshadow': 'Điều độc giả đang chờ sẽ được trợ lý nhớ ra đúng lúc.',
  'pets.title': 'Thú cưng viết truyện',
  'pets.keywords': 'thú cưng bạn đồng hành mèo chó thỏ nghỉ',
} satisfies Record<keyof typeof source, string>
