/*
 * Words the trash in Vietnamese: what is kept and for how long, restoring and deleting for good,
 * and choosing between two machines' edits of the same passage. Each text is a template whose
 * braces are filled at lookup. The closing check against the Chinese keys makes a missing or
 * additional key a type error, but it does not compare placeholders, so a misspelt name would show
 * up in the page with its braces.
 */
import type { trash as source } from '../zh-CN/trash.ts'

/**
 * The 30 days are written into the sentences rather than passed in, so a change of that period has
 * to be made here by hand. Both destination texts break off before a name, ending in "in" and
 * "of", and need something to follow them. Vietnamese nouns do not change with number, so {count}
 * stands before a single word: 1600 gives "1.600 chương". {purged} and {failed} are not grouped
 * this way and print 1600 as "1600".
 */
export const trash = {
  'trash.keptFor': 'Những gì bạn xóa được giữ ở đây 30 ngày.',
  'trash.keptWithoutSync':
    'Tác phẩm ở lại thùng rác cho đến khi bạn xóa vĩnh viễn, chương và quyển được giữ 30 ngày.',
  'trash.isEmpty': 'Thùng rác trống.',
  'trash.novels': 'Tác phẩm',
  'trash.chapters': 'Chương',
  'trash.volumes': 'Quyển',
  'trash.deleted': 'Ngày xóa',
  'trash.from': 'Tác phẩm',
  'trash.daysLeft': 'Số ngày còn',
  'trash.chapterCount': '{count} chương',
  'trash.goneNovel': 'Tác phẩm đã xóa vĩnh viễn',
  'trash.deletedAt': '{novel} · xóa lúc {time}',
  'trash.restore': 'Khôi phục',
  'trash.purge': 'Xóa vĩnh viễn',
  'trash.purgeAll': 'Xóa tất cả',
  'trash.restored': 'Đã khôi phục “{title}”.',
  'trash.restoreFailed': 'Không thể khôi phục tác phẩm. Vui lòng thử lại sau.',
  'trash.purgeFailed': 'Không thể xóa vĩnh viễn. Vui lòng thử lại sau.',
  'trash.purgePartlyFailed':
    'Đã xóa vĩnh viễn {purged} tác phẩm. {failed} tác phẩm không xóa được và vẫn ở trong thùng rác.',
  'trash.recoveryLoadFailed': 'Không thể tải các chương và quyển đã xóa. Vui lòng thử lại sau.',
  'trash.recoveryRestoreFailed': 'Không thể khôi phục. Bản khôi phục vẫn ở trong thùng rác.',
  'trash.recoveryFactsMissing':
    'Dữ kiện của chương nhắc đến nội dung đã bị xóa. Chính văn vẫn có thể khôi phục.',
  'trash.recoveryBodyOnlyDone': 'Đã khôi phục chính văn của “{title}”.',
  'trash.recoveryChangedPayoffs':
    'Đã khôi phục “{title}”. Các lời hứa mà nó hồi đáp đã thay đổi và được giữ nguyên. Vui lòng kiểm tra lại.',
  'trash.textAlone': 'Chỉ khôi phục chính văn',
  'trash.destination': 'Trở lại chỗ cũ trong',
  'trash.destinationTextAlone': 'Chỉ chính văn trở lại, làm chương cuối của',
  'trash.noDestination':
    'Không có tác phẩm nào để đưa chương này vào. Hãy khôi phục hoặc tạo một tác phẩm trước.',
  'trash.novelFirst': 'Khôi phục tác phẩm “{title}” trước để chương trở lại cùng các dữ kiện.',
  'trash.volumeFirst': 'Đã xóa cùng quyển “{volume}”',
  'trash.volumeFirstNote':
    'Khôi phục riêng chương chỉ đưa lại chính văn, và sau đó không thể khôi phục cả quyển.',
  'trash.volumeFactsMissing':
    'Dữ kiện của quyển nhắc đến nội dung đã bị xóa. Chính văn của từng chương vẫn có thể khôi phục.',
  'trash.restoreVolume': 'Khôi phục cả quyển',
  'trash.volumeInParts':
    'Một số chương đã được khôi phục hoặc xóa riêng. Các chương còn lại có thể khôi phục từng chương.',
  'trash.purgeChapterConfirm': 'Xóa vĩnh viễn “{title}”?',
  'trash.purgeChapterNote': 'Sau đó không thể khôi phục.',
  'trash.purgeChapterOfVolume':
    'Sau đó không thể khôi phục, và quyển “{volume}” cũng không thể khôi phục cả quyển.',
  'trash.conflicts': 'Sửa khác nhau trên hai máy',
  'trash.conflictNote': 'Chọn một bản hoặc tự sửa. Bản không được chọn vẫn ở trong thùng rác.',
  'trash.conflictFailed': 'Không thể lưu. Vui lòng thử lại sau.',
  'trash.conflictGone': 'Không còn gì khác nhau nữa.',
  'trash.mine': 'Máy này',
  'trash.theirs': 'Máy kia',
  'trash.chosen': 'Phần được giữ lại',
  'trash.replaced': 'Bị thay khi đồng bộ',
  'trash.exportCopy': 'Xuất bản sao',
  'trash.exportFailed': 'Không thể xuất bản sao. Vui lòng thử lại sau.',
  'trash.text.name': 'Tên',
  'trash.text.description': 'Mô tả',
  'trash.text.outline': 'Dàn ý',
  'trash.text.tags': 'Thẻ',
  'trash.text.other': 'Nội dung',
} satisfies Record<keyof typeof source, string>
