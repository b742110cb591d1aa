/*
 * Supplies the Vietnamese texts for the chapter editor: opening and deleting a chapter, disk
 * trouble, AI continuation, copying for a platform and find and replace. It is a flat object whose
 * full dotted strings are the keys. The index spreads it before genres and the later sections.
 */
import type { editor as source } from '../zh-CN/editor.ts'

/**
 * The first three footer texts ask the user to keep the window open, because the latest writing is
 * still there; the damaged-data text asks for a copy elsewhere first. Keep these instructions,
 * since the messages say that writing to disk failed or the data is damaged.
 * editor.chapter.deleteConfirm supplies the quotation marks around {title}, and
 * editor.find.replaced turns a count of 3 into "Đã thay: 3 chỗ".
 */
export const editor = {
  'editor.prose': 'Nội dung chương của chương',
  'editor.openFailed': 'Không thể mở chương này.',
  'editor.openAgain': 'Mở lại',
  'editor.chapter.deletedRemotely':
    'Chương này đã bị xóa ở nơi khác. Văn bản ở đây không còn được lưu, nhưng bạn vẫn có thể sao chép.',
  'editor.chapter.empty': 'Chương này chưa có nội dung chương.',
  'editor.chapter.deleteConfirm': 'Xóa chương “{title}”?',
  'editor.chapter.deleteNote': 'Chương sẽ ở trong thùng rác 30 ngày.',
  'editor.chapter.deleteFailed': 'Không thể xóa chương. Vui lòng thử lại sau.',
  'editor.footer.recoveryRequired':
    'Không ghi được vào ổ đĩa. Phần bạn vừa viết vẫn còn trong cửa sổ này: hãy giải phóng dung lượng và đừng đóng cửa sổ.',
  'editor.footer.diskFull':
    'Ổ đĩa đã đầy. Phần bạn vừa viết vẫn còn trong cửa sổ này: hãy giải phóng dung lượng và đừng đóng cửa sổ.',
  'editor.footer.diskReadOnly':
    'Không ghi được vào thư mục dữ liệu. Phần bạn vừa viết vẫn còn trong cửa sổ này: hãy cho phép ghi vào đó và đừng đóng cửa sổ.',
  'editor.footer.dataDamaged':
    'Dữ liệu trên máy này bị hỏng. Phần bạn vừa viết vẫn còn trong cửa sổ này: hãy sao chép sang nơi khác rồi liên hệ với chúng tôi.',
  'editor.tree.resizeSidebar': 'Độ rộng danh sách chương',
  'editor.continueWithAi': 'Viết tiếp với AI',
  'editor.continueWithAi.request': 'Hãy viết tiếp chương này.',
  'editor.platformCopy.openButton': 'Sao chép cho nền tảng',
  'editor.platformCopy.authorNote': 'Lời tác giả',
  'editor.find.title': 'Tìm trong chương',
  'editor.find.replacement': 'Thay bằng',
  'editor.find.previous': 'Chỗ trước',
  'editor.find.next': 'Chỗ sau',
  'editor.find.replace': 'Thay thế',
  'editor.find.replaceAll': 'Thay tất cả',
  'editor.find.wholeWords': 'Chỉ tìm nguyên từ',
  'editor.find.none': 'Không tìm thấy',
  'editor.find.replaced': 'Đã thay: {count} chỗ',
} satisfies Record<keyof typeof source, string>
