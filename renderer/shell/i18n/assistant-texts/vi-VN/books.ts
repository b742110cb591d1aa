/*
 * Supplies the Vietnamese texts for importing a book, the limits on analysing one, and the labels
 * that group books and reports as references. A pair of notices tells whether the original text is
 * still at hand or the file has to be chosen again.
 */
import type { books as source } from '../zh-CN/books.ts'

/**
 * Only the names in braces are meant to be filled in, {name} in tooLong and {count} in length, so
 * a {count} of 1200 reads "1200 ký tự". The compiler checks keys but not placeholder spelling.
 */
export const books = {
  'ai.assistant.books.import': 'Nhập một cuốn sách',
  'ai.assistant.books.inMemory':
    'Chỉ trợ lý đọc nguyên văn, văn bản không được lưu trên máy này. Lần sau mở chương trình, vui lòng chọn lại tệp.',
  'ai.assistant.books.author': 'Tác giả',
  'ai.assistant.books.tooLong': '“{name}” dài quá nên không đọc được. Hãy chia thành vài tệp.',
  'ai.assistant.books.known': 'Bạn đã từng nhập cuốn sách này. Tên sách và tác giả được giữ nguyên.',
  'ai.assistant.books.notInNovel': 'Không thể phân tích sách trong cuộc trò chuyện về một tác phẩm.',
  'ai.assistant.books.takeApartThere': 'Tiếp tục trong cuộc trò chuyện mới',
  'ai.assistant.books.length': '{count} ký tự',
  'ai.assistant.books.several': 'Mỗi lần chỉ phân tích được một cuốn. Vui lòng chọn một tệp.',
  'ai.assistant.composer.refGroupBooks': 'Tác phẩm tham khảo',
  'ai.assistant.composer.refTypeBook': 'Sách',
  'ai.assistant.composer.refGroupReports': 'Báo cáo nghiên cứu',
  'ai.assistant.composer.refTypeReport': 'Báo cáo',
  'ai.assistant.reference.bookHere': 'Nguyên văn vẫn còn, trợ lý có thể đọc tiếp.',
  'ai.assistant.reference.bookGone': 'Nguyên văn không còn. Chọn lại tệp thì trợ lý đọc tiếp được.',
} satisfies Record<keyof typeof source, string>
