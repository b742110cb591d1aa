/*
 * Supplies the Vietnamese texts for importing a manuscript and for creating the sample novel. The
 * import texts run from picking a file, through its encoding and the chapters found, to the commit
 * button and the reasons for failure. Accepted formats and limits are named in the sentences
 * themselves, so they need editing when the importer's rules change.
 */
import type { importNovel as source } from '../zh-CN/import-novel.ts'

export const importNovel = {
  'import.dialog.title': 'Nhập bản thảo',
  'import.dialog.pickFile': 'Chọn tệp TXT, Markdown hoặc DOCX',
  'import.dialog.changeFile': 'Đổi',
  'import.dialog.encoding':
    'Đã đọc theo {encoding}. Nếu chữ trong các chương bị sai, vui lòng lưu tệp thành UTF-8 trước.',
  'import.dialog.lostCharacters': 'Có {count} ký tự không đọc được, hiện trong văn bản là “�”.',
  'import.dialog.staysBehind': 'Chữ nghiêng, liên kết và hình ảnh không được nhập theo.',
  'import.dialog.titleLabel': 'Tên tác phẩm',
  'import.dialog.titlePlaceholder': 'Tên tạm cũng được',
  'import.dialog.languageHint': 'Quyết định cách tìm chương.',
  'import.dialog.docxHint':
    'Đoạn có kiểu “Heading 1” trở thành tên chương. Nếu không có, dòng như “Chương 12” sẽ là tên chương.',
  'import.dialog.patternLabel': 'Mẫu tiêu đề riêng',
  'import.dialog.patternPlaceholder': '^Ngày \\d+',
  'import.dialog.patternHint': 'Chỉ cần khi tiêu đề không giống “Chương 12”.',
  'import.dialog.detected': 'Tìm thấy {count} chương',
  'import.dialog.chapterTitle': 'Tên chương {index}',
  'import.dialog.longChapter': 'Quá dài, gõ chữ sẽ chậm',
  'import.dialog.mergePrevious': 'Gộp vào chương trước',
  'import.dialog.leaveOut': 'Bỏ qua',
  'import.dialog.untitledChapter': 'Vui lòng nhập tên chương {index}.',
  'import.dialog.cancel': 'Hủy',
  'import.dialog.commit': 'Nhập',
  'import.dialog.readFailed':
    'Không thể đọc tệp này. Có thể tệp đã được sửa hoặc di chuyển. Vui lòng chọn lại.',
  'import.dialog.unknownFormat':
    'Chỉ có thể nhập tệp TXT, Markdown và DOCX. Vui lòng lưu bản thảo thành một trong các loại đó trước.',
  'import.dialog.misnamed':
    'Nội dung tệp không khớp với phần mở rộng. Vui lòng mở tệp bằng chương trình đã tạo ra nó rồi lưu thành TXT hoặc DOCX.',
  'import.dialog.tooLarge':
    'Bản thảo quá lớn. Tối đa 10 triệu ký tự, và 10 MB với tệp DOCX. Vui lòng chia nhỏ hoặc lưu thành TXT.',
  'import.dialog.damaged': 'Tệp bị hỏng nên không đọc được chữ. Vui lòng chọn bản còn nguyên vẹn.',
  'import.dialog.badPattern': 'Biểu thức chính quy này không dùng được.',
  'import.dialog.empty': 'Tệp này không có chữ.',
  'import.dialog.tooManyChapters':
    'Tìm thấy hơn 10.000 chương. Vui lòng kiểm tra mẫu tiêu đề hoặc chia nhỏ bản thảo.',
  'import.dialog.previewFailed': 'Không thể chia chương. Vui lòng thử lại sau.',
  'import.dialog.error': 'Không thể nhập bản thảo. Vui lòng thử lại sau.',
  'product.sample.title': 'Xem tác phẩm mẫu',
  'product.sample.description':
    'Một tác phẩm ngắn gồm 3 chương sẽ có trên kệ sách. Bạn cứ viết lại tùy ý, không cần nữa thì xóa.',
  'product.sample.create': 'Tạo',
} satisfies Record<keyof typeof source, string>
