/*
 * Supplies the Vietnamese texts for the dialogs that create and delete a novel. Their keys start
 * with dashboard.createNovel and project.delete, but both groups belong to this one section.
 */
import type { novel as source } from '../zh-CN/novel.ts'

/**
 * project.delete.message speaks of a move to the trash, not of final removal, so keep that
 * distinction. "Xóa tất cả" belongs to deletion together with the story material, and the
 * description limits that to material no other novel uses.
 */
export const novel = {
  'dashboard.createNovel.title': 'Tác phẩm mới',
  'dashboard.createNovel.subtitle': 'Bạn có thể đổi lại tất cả sau này.',
  'dashboard.createNovel.close': 'Đóng',
  'dashboard.createNovel.titleLabel': 'Tên tác phẩm',
  'dashboard.createNovel.titlePlaceholder': 'Tên tạm cũng được',
  'dashboard.createNovel.genreLabel': 'Thể loại',
  'dashboard.createNovel.languageLabel': 'Ngôn ngữ viết',
  'dashboard.createNovel.wordCountLabel': 'Số từ dự kiến',
  'dashboard.createNovel.ideaLabel': 'Ý tưởng của bạn',
  'dashboard.createNovel.submit': 'Tạo',
  'dashboard.createNovel.createFailed': 'Không thể tạo tác phẩm. Vui lòng thử lại.',
  'project.delete.title': 'Xóa tác phẩm này?',
  'project.delete.message': '“{title}” sẽ được chuyển vào Thùng rác cùng mọi chương.',
  'project.delete.withAssetsLabel': 'Xóa cả tư liệu của tác phẩm',
  'project.delete.withAssetsDescription': 'Tư liệu mà tác phẩm khác đang dùng sẽ được giữ lại.',
  'project.delete.confirm': 'Xóa',
  'project.delete.confirmWithAssets': 'Xóa tất cả',
} satisfies Record<keyof typeof source, string>
