/*
 * Supplies the Vietnamese texts for signing in and out, linking and switching accounts, and for an
 * account that was deleted or signed out. The zh-CN import is type-only, so it is erased before
 * the code runs. The index spreads this section right after common.
 */
import type { auth as source } from '../zh-CN/auth.ts'

/**
 * The two switching failures mean different things: auth.switchSaveFailed says the switch has not
 * happened because text is unsaved, while auth.switchUnfinished says it stopped midway, the
 * workspace is locked and a restart is needed. auth.lost.bodyNamed needs {email}; auth.lost.body
 * says the same without an address and has nothing to fill in. Keep the assurance that work
 * remains on this machine in both.
 */
export const auth = {
  'auth.loginTitle': 'Đăng nhập Larkspindle',
  'auth.loginSubtitle': 'Sau khi đăng nhập, tác phẩm được lưu trên máy này, trong tài khoản của bạn.',
  'auth.googleLogin': 'Tiếp tục với Google',
  'auth.appleLogin': 'Tiếp tục với Apple',
  'auth.googlePending': 'Hãy hoàn tất đăng nhập Google trong trình duyệt',
  'auth.applePending': 'Hãy hoàn tất đăng nhập Apple trong trình duyệt',
  'auth.cancelLogin': 'Hủy đăng nhập',
  'auth.checkingSession': 'Đang kiểm tra đăng nhập…',
  'auth.linkRequiredTitle': 'Email này đã có tài khoản',
  'auth.linkRequiredBody':
    '{email} đã đăng ký bằng cách khác. Hãy đăng nhập theo cách cũ rồi liên kết trong Cài đặt.',
  'auth.linkRequiredDismiss': 'Đã hiểu',
  'auth.error.cancelled': 'Đã hủy đăng nhập.',
  'auth.error.timeout': 'Đã hết thời gian đăng nhập. Vui lòng thử lại.',
  'auth.error.network': 'Không thể kết nối dịch vụ đăng nhập. Vui lòng kiểm tra mạng.',
  'auth.error.failed': 'Không thể đăng nhập. Vui lòng thử lại sau.',
  'auth.error.logoutFailed': 'Không thể đăng xuất. Vui lòng thử lại sau.',
  'auth.switchingAccount': 'Đang chuyển tài khoản…',
  'auth.switchUnfinished':
    'Chưa chuyển xong tài khoản nên không gian làm việc bị khóa. Tác phẩm của bạn vẫn còn trên máy này. Vui lòng khởi động lại ứng dụng.',
  'auth.switchSaveFailed': 'Vẫn còn nội dung chưa lưu nên chưa chuyển tài khoản.',
  'auth.retrySave': 'Lưu lại',
  'auth.logout': 'Đăng xuất',
  'auth.login': 'Đăng nhập',
  'auth.deleted.title': 'Tài khoản đã được xóa',
  'auth.deleted.body': 'Tác phẩm trên đám mây cũng đã bị xóa. Những gì trên máy này vẫn còn nguyên.',
  'auth.lost.title': 'Bạn đã bị đăng xuất',
  'auth.lost.body': 'Tác phẩm của bạn vẫn còn trên máy này. Hãy đăng nhập lại, mọi thứ sẽ trở lại.',
  'auth.lost.bodyNamed':
    'Tác phẩm của bạn vẫn còn trên máy này. Hãy đăng nhập lại bằng {email}, mọi thứ sẽ trở lại.',
} satisfies Record<keyof typeof source, string>
