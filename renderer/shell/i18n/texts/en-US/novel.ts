/*
 * Words the dialog that creates a novel and the one that deletes it.
 */
import type { novel as source } from '../zh-CN/novel.ts'

/**
 * Deleting has two button texts: “Delete” for the novel alone and “Delete both” when its assets go
 * too, so the button names the full effect. Even then, assets shared with other novels stay, as
 * the description promises. The message speaks of a move to the Trash, not of a final loss.
 */
export const novel = {
  'dashboard.createNovel.title': 'New novel',
  'dashboard.createNovel.subtitle': 'You can change all of this later.',
  'dashboard.createNovel.close': 'Close',
  'dashboard.createNovel.titleLabel': 'Title',
  'dashboard.createNovel.titlePlaceholder': 'A working title will do',
  'dashboard.createNovel.genreLabel': 'Genre',
  'dashboard.createNovel.languageLabel': 'Language you write in',
  'dashboard.createNovel.wordCountLabel': 'Planned length in words',
  'dashboard.createNovel.ideaLabel': 'Your idea',
  'dashboard.createNovel.submit': 'Create',
  'dashboard.createNovel.createFailed': 'Unable to create the novel. Please try again.',
  'project.delete.title': 'Delete this novel?',
  'project.delete.message': '“{title}” moves to the Trash with all its chapters.',
  'project.delete.withAssetsLabel': 'Also delete its assets',
  'project.delete.withAssetsDescription': 'Assets that other novels use stay.',
  'project.delete.confirm': 'Delete',
  'project.delete.confirmWithAssets': 'Delete both',
} satisfies Record<keyof typeof source, string>
