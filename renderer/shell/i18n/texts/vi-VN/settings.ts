/*
 * Gives the settings page its Vietnamese texts, including the words its search can match. The
 * Chinese object is imported only as a type, so its keys are checked here and nothing of it is
 * loaded at run time.
 */
import type { settings as source } from '../zh-CN/settings.ts'

/**
 * The language names stay in their own scripts, so someone who cannot read Vietnamese still
 * recognises theirs. Names in braces must keep their spelling: the check at the end covers keys,
 * not placeholders.
 */
export const settings = {
  'settings.title': 'Cài đặt',
  'settings.tab.general': 'Chung',
  'settings.search.label': 'Tìm trong Cài đặt',
  'settings.search.clear': 'Xóa tìm kiếm',
  'settings.search.empty': 'Không tìm thấy “{query}”.',
  'settings.search.scopedLabel': '{label} ({scope})',
  'settings.theme': 'Giao diện',
  'settings.theme.keywords': 'chủ đề màu sắc chế độ tối chế độ sáng ban đêm',
  'settings.theme.system': 'Theo hệ thống',
  'settings.theme.light': 'Sáng',
  'settings.theme.dark': 'Tối',
  'settings.languageSection': 'Ngôn ngữ',
  'settings.language': 'Ngôn ngữ hiển thị',
  'settings.languageDescription': 'Ngôn ngữ để viết được chọn riêng cho từng tác phẩm.',
  'settings.language.keywords':
    'ngôn ngữ hiển thị bản dịch tiếng Trung tiếng Anh tiếng Nhật tiếng Hàn tiếng Việt tiếng Thái language',
  'settings.languageChinese': '简体中文',
  'settings.languageEnglish': 'English',
  'settings.languageJapanese': '日本語',
  'settings.languageKorean': '한국어',
  'settings.languageVietnamese': 'Tiếng Việt',
  'settings.languageThai': 'ไทย',
  'settings.models.textModels': 'Nhà cung cấp mô hình',
  'settings.models.keywords': 'mô hình nhà cung cấp máy chủ khóa API AI trợ lý kết nối',
} satisfies Record<keyof typeof source, string>
