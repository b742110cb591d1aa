/*
 * Words the trash: what is kept and for how long, restoring, deleting forever, and choosing
 * between texts changed on two computers. A chapter can come back whole with its story facts or as
 * prose alone, and the texts explain which of these is possible and why. Volumes add a further
 * case, because restoring one of their chapters separately ends the chance to restore the volume
 * as a whole.
 */
import type { trash as source } from '../zh-CN/trash.ts'

/**
 * The two texts on keeping differ in more than tone: without sync, novels have no time limit,
 * while chapters and volumes still have 30 days. The destination texts stop after “in” and “of”,
 * so the name of the novel has to follow them; rewording must keep that ending. “Chapters:
 * {count}” and the partly failed purge put numbers after a colon, which spares them plural forms:
 * 2 purged and 1 failed read as two plain figures. In a conflict, the text that was not chosen
 * stays in the trash.
 */
export const trash = {
  'trash.keptFor': 'What you delete stays here for 30 days.',
  'trash.keptWithoutSync':
    'Novels stay in the trash until you delete them forever, chapters and volumes for 30 days.',
  'trash.isEmpty': 'The trash is empty.',
  'trash.novels': 'Novels',
  'trash.chapters': 'Chapters',
  'trash.volumes': 'Volumes',
  'trash.deleted': 'Deleted',
  'trash.from': 'From',
  'trash.daysLeft': 'Days left',
  'trash.chapterCount': 'Chapters: {count}',
  'trash.goneNovel': 'Novel deleted forever',
  'trash.deletedAt': '{novel} · deleted {time}',
  'trash.restore': 'Restore',
  'trash.purge': 'Delete forever',
  'trash.purgeAll': 'Delete all',
  'trash.restored': '“{title}” has been restored.',
  'trash.restoreFailed': 'Unable to restore the novel. Please try again.',
  'trash.purgeFailed': 'Unable to delete this forever. Please try again.',
  'trash.purgePartlyFailed':
    'Novels deleted forever: {purged}. Still in the trash because they could not be deleted: {failed}.',
  'trash.recoveryLoadFailed': 'Unable to load the deleted chapters and volumes. Please try again.',
  'trash.recoveryRestoreFailed': 'Unable to restore this. The recovery copy is still in the trash.',
  'trash.recoveryFactsMissing':
    'The chapter’s story facts mention something that was deleted since. Its prose can still be restored.',
  'trash.recoveryBodyOnlyDone': 'The prose of “{title}” has been restored.',
  'trash.recoveryChangedPayoffs':
    '“{title}” has been restored. Promises that it paid off have changed since and stay as they are. Please check them.',
  'trash.textAlone': 'Restore only the prose',
  'trash.destination': 'Comes back to its place in',
  'trash.destinationTextAlone': 'Only its prose comes back, as the last chapter of',
  'trash.noDestination': 'There is no novel that could take the chapter. Restore or create one first.',
  'trash.novelFirst':
    'Restore the novel “{title}” first, and the chapter can come back with its story facts.',
  'trash.volumeFirst': 'Deleted with the volume “{volume}”',
  'trash.volumeFirstNote':
    'On its own the chapter brings back only its prose, and the volume can no longer be restored as a whole.',
  'trash.volumeFactsMissing':
    'Story facts of the volume mention something that was deleted since. The prose of its chapters can still be restored one by one.',
  'trash.restoreVolume': 'Restore the volume',
  'trash.volumeInParts':
    'Some of its chapters were restored or deleted on their own. The others can be restored one by one.',
  'trash.purgeChapterConfirm': 'Delete “{title}” forever?',
  'trash.purgeChapterNote': 'It cannot be restored afterwards.',
  'trash.purgeChapterOfVolume': 'It cannot be restored afterwards, nor the volume “{volume}” as a whole.',
  'trash.conflicts': 'Changed on two computers',
  'trash.conflictNote': 'Choose a text, or change it. What you don’t choose stays in the trash.',
  'trash.conflictFailed': 'Unable to save your choice. Please try again.',
  'trash.conflictGone': 'There is nothing left to decide.',
  'trash.mine': 'This computer',
  'trash.theirs': 'The other one',
  'trash.chosen': 'The text that stays',
  'trash.replaced': 'Replaced by sync',
  'trash.exportCopy': 'Export a copy',
  'trash.exportFailed': 'Unable to export the copy. Please try again.',
  'trash.text.name': 'Name',
  'trash.text.description': 'Description',
  'trash.text.outline': 'Outline',
  'trash.text.tags': 'Tags',
  'trash.text.other': 'Text',
} satisfies Record<keyof typeof source, string>
