/*
 * Supplies the Vietnamese texts for wiping the app's data on one device, from the settings entry
 * through confirmation and refusal to the notice about the outcome. A last group names work in
 * progress, such as an export or voice typing. The wording keeps local and cloud data apart
 * throughout, since the reset is described as clearing this machine and leaving synced work in the
 * cloud.
 */
import type { device as source } from '../zh-CN/device.ts'

/**
 * The confirm phrase is a key of its own and the label takes it through {phrase}, giving "Nhập
 * “xóa máy này” để xác nhận"; change the phrase there, not in the label. The blocked texts and
 * notice.failed say that nothing was deleted or changed, so they fit only a reset that stopped
 * before its first deletion. refusedIntro ends in a colon and needs a list after it; the
 * device.busy fragments, without full stops, suit that. In facts each noun comes before its
 * number, so 3 projects read as "tác phẩm 3".
 */
export const device = {
  'settings.tab.local': 'Máy này',
  'settings.dataReset.title': 'Đặt lại ứng dụng trên thiết bị này',
  'settings.dataReset.description':
    'Xóa tác phẩm và cài đặt của mọi tài khoản trên máy này. Dữ liệu trên đám mây không bị ảnh hưởng.',
  'settings.dataReset.uninstallNote': 'Gỡ cài đặt ứng dụng không xóa chúng.',
  'settings.dataReset.keywords': 'xóa dữ liệu đặt lại gỡ cài đặt máy thiết bị',
  'settings.dataReset.action': 'Đặt lại…',
  'settings.dataReset.confirmTitle': 'Đặt lại ứng dụng trên thiết bị này?',
  'settings.dataReset.confirmIntro': 'Ứng dụng xóa toàn bộ dữ liệu trên máy này rồi khởi động lại.',
  'settings.dataReset.confirmAction': 'Đặt lại',
  'settings.dataReset.confirmPhrase': 'xóa máy này',
  'settings.dataReset.phraseLabel': 'Nhập “{phrase}” để xác nhận',
  'settings.dataReset.bullet.everything': 'Tác phẩm, hình ảnh và cài đặt của mọi tài khoản sẽ bị xóa.',
  'settings.dataReset.bullet.cloud': 'Tác phẩm đã đồng bộ vẫn còn trên đám mây. Đăng nhập để lấy lại.',
  'settings.dataReset.bullet.neverSynced': 'Những gì chưa từng đồng bộ không thể khôi phục.',
  'settings.dataReset.facts':
    'Trên máy này: tác phẩm {projects}, tài khoản {accounts}. Thay đổi chưa đồng bộ: {pending}. Hình chỉ có trên máy này: {media}.',
  'settings.dataReset.factsUnavailable': 'Không đếm được số tác phẩm trên máy này. Tất cả vẫn sẽ bị xóa.',
  'settings.dataReset.refusedTitle': 'Chưa thể đặt lại',
  'settings.dataReset.refusedIntro': 'Hãy dừng các việc sau rồi thử lại:',
  'settings.dataReset.failedTitle': 'Chưa bắt đầu đặt lại',
  'settings.dataReset.blocked.unknown': 'Đã xảy ra lỗi, chưa có gì bị xóa. Vui lòng thử lại sau.',
  'settings.dataReset.blocked.ending': 'Ứng dụng đang thoát hoặc đang cập nhật. Chưa có gì bị xóa.',
  'settings.dataReset.blocked.folder':
    'Thư mục dữ liệu là một liên kết hoặc một ổ đĩa riêng nên ứng dụng không xóa được. Không có gì thay đổi.',
  'settings.dataReset.blocked.unsaved':
    'Có cửa sổ chưa lưu được nội dung nên chưa có gì bị xóa. Hãy lưu rồi thử lại.',
  'settings.dataReset.terminalTitle': 'Đang đặt lại',
  'settings.dataReset.terminalBody': 'Đang dừng mọi việc. Ứng dụng sẽ khởi động lại ngay.',
  'settings.dataReset.notice.title': 'Đặt lại ứng dụng trên thiết bị này',
  'settings.dataReset.notice.completed':
    'Dữ liệu trên máy này đã được xóa. Đăng nhập để lấy lại các tác phẩm trên đám mây.',
  'settings.dataReset.notice.revokeUnconfirmed':
    'Phiên đăng nhập trên đám mây có thể vẫn còn hiệu lực. Nếu bạn đưa máy này cho người khác, hãy kiểm tra tài khoản trên một máy khác.',
  'settings.dataReset.notice.trashPending': 'Các tệp cũ vẫn đang được xóa, có thể mất một lúc.',
  'settings.dataReset.notice.failed':
    'Chưa có gì bị xóa và tác phẩm của bạn vẫn còn đủ. Nếu kệ sách trống, hãy đăng nhập để thấy chúng.',
  'device.busy.assistantRun': 'Trợ lý AI đang làm việc',
  'device.busy.waitingForAuthor': 'Trợ lý AI đang chờ bạn trả lời',
  'device.busy.generationStream': 'Đang viết một phiên bản khác',
  'device.busy.consistencyReview': 'Đang kiểm tra một chương',
  'device.busy.voiceCapture': 'Đang nhập bằng giọng nói',
  'device.busy.export': 'Đang xuất một tác phẩm',
} satisfies Record<keyof typeof source, string>
