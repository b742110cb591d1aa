/*
 * Supplies the Vietnamese wording for messages about starting, losing data, closing, quitting,
 * switching accounts, updating, resetting and deleting, together with the labels of exported
 * novels, story records and skills. Everything is fixed data that is built once when the module
 * loads. Entries with several causes, such as startFailure and dataLoss, hold a message and a
 * detail for each cause beside the button labels that the causes share. Others, such as
 * updateFailure, keep one title and one detail and vary a single sentence by an upper-case code.
 * Sentences about a particular novel, chapter or number carry placeholders in braces.
 */
import type { Texts } from './index.ts'

/**
 * Spacing belongs to the strings here. The values of knew and due begin with a blank, so that they
 * can follow a word directly: for chapter 7, due reads ' (đến chương 7)', and trimming it would
 * glue the bracket to the word before. With chapter 3 and count 2, records gives 'chương 3 (2)'.
 * The keys unknown and forgets share one wording, so the printed text cannot tell them apart and
 * only the key does. The entries everywhere and onlyHere exclude each other, since one speaks of
 * cloud sync switched on and the other of it switched off. Button order carries meaning, as the
 * arrays hold labels alone.
 */
const texts: Texts = {
  startFailure: {
    title: 'Không thể mở Larkspindle',
    full: {
      message: 'Ổ đĩa đã đầy nên không thể mở dữ liệu trên máy này. Tác phẩm của bạn không bị thay đổi.',
      detail: 'Vui lòng giải phóng dung lượng rồi khởi động lại ứng dụng.',
    },
    'read-only': {
      message:
        'Không ghi được vào thư mục dữ liệu nên không thể mở dữ liệu trên máy này. Tác phẩm của bạn không bị thay đổi.',
      detail: 'Vui lòng kiểm tra quyền ghi của ổ đĩa và thư mục rồi khởi động lại ứng dụng.',
    },
    damaged: {
      message: 'Dữ liệu trên máy này bị hỏng nên không thể mở. Ứng dụng không thay đổi các tệp này.',
      detail: 'Vui lòng sao lưu thư mục dữ liệu trước, rồi liên hệ với chúng tôi.',
    },
    closed: {
      message: 'Không thể mở dữ liệu trên máy này. Tác phẩm của bạn không bị thay đổi.',
      detail:
        'Vui lòng khởi động lại ứng dụng. Nếu vẫn gặp lỗi, hãy sao lưu thư mục dữ liệu rồi liên hệ với chúng tôi.',
    },
    package: {
      message: 'Gói cài đặt Windows bị lỗi nên không mở được ứng dụng. Tác phẩm của bạn không bị thay đổi.',
      detail: 'Vui lòng cài đặt lại ứng dụng.',
    },
    other: {
      message: 'Đã xảy ra lỗi khi khởi động. Tác phẩm của bạn không bị thay đổi.',
      detail:
        'Vui lòng khởi động lại ứng dụng. Nếu vẫn gặp lỗi, hãy sao lưu thư mục dữ liệu rồi liên hệ với chúng tôi.',
    },
    leave:
      'Bạn cũng có thể đăng xuất và viết bằng tài khoản khác. Dữ liệu của tài khoản này vẫn giữ nguyên trên máy này.',
    quit: 'Thoát',
    signOut: 'Đăng xuất',
  },
  dataLoss: {
    novels: {
      message: 'Không đọc được tác phẩm của tài khoản này nên kệ sách đang trống.',
      detail:
        'Tệp dữ liệu bị hỏng. Không có gì bị xóa và có thể vẫn khôi phục được: vui lòng liên hệ với chúng tôi trước khi viết tiếp.',
    },
    'last-words': {
      message: 'Không đọc được một phần nội dung bạn viết gần đây nhất.',
      detail:
        'Tệp dữ liệu bị hỏng một chỗ. Vui lòng kiểm tra các chương viết gần đây. Không có gì bị xóa và có thể vẫn khôi phục được: hãy liên hệ với chúng tôi.',
    },
    damage: {
      message: 'Dữ liệu trên máy này bị hỏng một phần.',
      detail: 'Bạn vẫn viết tiếp được, nhưng hãy sớm xuất tác phẩm ra tệp rồi liên hệ với chúng tôi.',
    },
    deleted: {
      message: 'Tệp chứa tác phẩm của bạn đã bị xóa trong khi chương trình đang chạy.',
      detail:
        'Tệp đã được ghi lại với đầy đủ nội dung. Có thể một phần mềm dọn dẹp hoặc đồng bộ đã xóa tệp: hãy tìm hiểu nguyên nhân và sao lưu tác phẩm của bạn.',
    },
    unsaved: {
      message: 'Tệp chứa tác phẩm của bạn đã bị xóa trong khi chương trình đang chạy.',
      detail:
        'Không thể ghi lại tệp, và tác phẩm của bạn chỉ còn trong chương trình đang chạy. Hãy xuất tất cả tác phẩm ra tệp trước khi thoát.',
    },
    kept: 'Các tệp ban đầu được giữ tại:',
    understood: 'Đã hiểu',
    show: 'Mở thư mục',
  },
  unsaved: {
    title: 'Vẫn còn nội dung chưa lưu',
    message: 'Không lưu được những thay đổi cuối cùng trong trình soạn thảo.',
    detail: 'Nếu viết tiếp, Larkspindle sẽ thử lưu lại. Nếu đóng bây giờ, những thay đổi này có thể bị mất.',
    buttons: ['Viết tiếp', 'Vẫn đóng'],
  },
  quit: {
    title: 'Agent vẫn đang chạy',
    message: '{count} cuộc trò chuyện vẫn có Agent đang chạy hoặc đang chờ bạn.',
    detail:
      'Thoát bây giờ sẽ ngắt các lượt chạy này. Nội dung đã tạo vẫn được giữ, nhưng các lệnh gọi công cụ và yêu cầu duyệt chưa xong sẽ được đánh dấu là bị gián đoạn.',
    buttons: ['Vẫn thoát', 'Chờ Agent hoàn tất', 'Hủy'],
  },
  accountSwitch: {
    title: 'Chưa chuyển xong tài khoản',
    message: 'Không gian làm việc đã bị khóa. Dữ liệu trên máy này vẫn còn. Vui lòng khởi động lại ứng dụng.',
    buttons: ['OK'],
  },
  updateFailure: {
    title: 'Chưa cài đặt bản cập nhật',
    SHUTDOWN_FAILED: 'Ứng dụng không dừng kịp mọi công việc nên chưa cài đặt bản cập nhật.',
    INSTALL_FAILED: 'Không thể chạy trình cài đặt nên chưa cài đặt bản cập nhật.',
    detail: 'Ứng dụng sẽ khởi động lại. Tác phẩm và cài đặt của bạn vẫn còn, bạn có thể cài đặt lại sau.',
    restart: 'Khởi động lại',
  },
  resetFailure: {
    title: 'Chưa đặt lại ứng dụng',
    detail:
      'Dữ liệu trên thiết bị chưa bị xóa và bạn vẫn đăng nhập trên đám mây. Ứng dụng sẽ khởi động lại; tác phẩm và cài đặt của bạn vẫn còn.',
    QUIESCE_TIMED_OUT: 'Các việc chạy nền không dừng kịp nên chưa có gì bị xóa.',
    QUIESCE_FAILED: 'Không dừng được các việc chạy nền nên chưa có gì bị xóa.',
    RESET_JOURNAL_WRITE_FAILED: 'Không ghi được bản ghi đặt lại nên chưa có gì bị xóa.',
    restart: 'Khởi động lại',
  },
  resetUnclear: {
    title: 'Không thể khởi động an toàn',
    detail:
      'Không xác định được trạng thái của lần “đặt lại ứng dụng trên thiết bị này” gần nhất. Để tránh xóa nhầm, ứng dụng chưa mở dữ liệu nào. Dữ liệu của bạn không bị thay đổi. Vui lòng khởi động lại ứng dụng; nếu thông báo này vẫn xuất hiện, hãy liên hệ với chúng tôi.',
    quit: 'Thoát',
  },
  deletion: {
    purge_project: {
      message: 'Xóa vĩnh viễn “{title}”?',
      detail:
        'Các chương, dàn ý và thế giới truyện cũng bị xóa và không thể khôi phục. Bản sao của các chương đã xóa trước đó vẫn được giữ đến khi hết hạn.',
      buttons: ['Xóa vĩnh viễn', 'Hủy'],
    },
    empty_recycle_bin: {
      message: 'Xóa vĩnh viễn mọi tác phẩm trong thùng rác?',
      detail:
        'Các chương, dàn ý và thế giới truyện của chúng cũng bị xóa và không thể khôi phục. Bản sao của các chương đã xóa trước đó vẫn được giữ đến khi hết hạn.',
      buttons: ['Xóa tất cả', 'Hủy'],
    },
    reset_all_data: {
      message: 'Xóa toàn bộ dữ liệu trên máy này?',
      detail:
        'Tác phẩm và cài đặt của mọi tài khoản sẽ bị xóa, những gì chưa từng đồng bộ không thể khôi phục. Sau đó ứng dụng khởi động lại.',
      buttons: ['Xóa tất cả', 'Hủy'],
    },
    everywhere:
      'Đồng bộ đám mây đang bật, nên nội dung này cũng bị xóa trên các máy khác của bạn. Tác phẩm có nội dung mới viết ở đó sẽ trở lại thùng rác.',
    onlyHere:
      'Đồng bộ đám mây đang tắt nên chỉ xóa trên máy này. Những gì đám mây còn giữ sẽ quay về khi bạn bật lại.',
  },
  signedIn: 'Hãy quay lại Larkspindle. Bạn có thể đóng trang này.',
  exportTitle: 'Xuất tác phẩm',
  novel: {
    untitled: 'Tác phẩm chưa đặt tên',
    titleLine: '{title}',
    byline: 'Tác giả: {author}',
    contents: 'Mục lục',
    chapter: 'Chương {number}',
    firstVolume: 'Quyển 1',
    preamble: 'Mở đầu',
    pointOfView: 'Điểm nhìn: ',
    aboutNotes:
      'Tệp này có cả lời tác giả để lưu giữ. Khi đăng truyện, vui lòng nhập vào ô riêng của nền tảng, không dán vào nội dung chương.',
    authorNote: 'Lời tác giả (để lưu giữ, không dán vào nội dung chương)',
  },
  settlement: {
    colon: ': ',
    comma: ', ',
    event: 'Sự kiện',
    knew: ' (chứng kiến)',
    noLonger: 'không còn nữa',
    believes: 'tin là thật',
    suspects: 'ngờ là thật',
    rejects: 'cho là giả',
    unknown: 'không còn biết',
    learns: 'biết được',
    forgets: 'không còn biết',
    resolve: 'đã khép lại',
    reopen: 'mở lại',
    promise: 'lời hứa',
    due: ' (đến chương {chapter})',
    pays: 'hồi đáp',
    appearing: 'Xuất hiện',
    nobody: 'không có ai',
    warnings: {
      dependents:
        'Các chương khác vẫn nhắc đến sự kiện “{name}” đã rút lại: {chapters}. Cập nhật ghi chép truyện của các chương đó sẽ giải quyết việc này.',
      records: 'chương {chapter} ({count})',
      reused: '“{requested}” trùng ý với “{known}” đã có trong tác phẩm.',
      reopened: 'Lời hứa “{promise}” trở lại trạng thái chưa hồi đáp.',
      dangling: '{count} ghi chép của chương nhắc đến thứ không còn nữa.',
      missing: '{count} mục xuất hiện trong chương không còn trong tác phẩm.',
    },
  },
  skills: {
    'create-novel': 'Tạo tác phẩm mới',
    'create-novel-from-template': 'Tạo tác phẩm từ mẫu',
    'create-skill': 'Tạo kỹ năng',
    deconstruct: 'Phân tích tác phẩm',
    'extract-template': 'Rút ra mẫu sáng tác',
    'chapter-plan': 'Kế hoạch chương',
    'chapter-sync': 'Cập nhật ghi chép truyện',
    'implement-chapter-plan': 'Viết chương',
    'prose-craft': 'Kỹ thuật hành văn',
    'revision-critic': 'Nhận xét và sửa',
    'story-architect': 'Cấu trúc truyện',
    'style-voice-keeper': 'Giữ nguyên văn phong',
    'style-hardboiled-crisp': 'Lạnh lùng, gãy gọn',
    'style-plain-realism': 'Hiện thực giản dị',
    'style-cinematic-montage': 'Dựng cảnh điện ảnh',
    'style-classical-refined': 'Cổ điển, trang nhã',
    'style-lyrical-flowing': 'Trữ tình',
    'style-web-novel-fast': 'Truyện mạng nhịp nhanh',
  },
}

/**
 * Importers share this one object and do not get copies, so assigning to an entry at run time
 * would change the wording for all of them. Filling a placeholder does no such harm when it is
 * done with string methods, because these return a new string and leave the pattern with its
 * braces for the next use.
 */
export default texts
