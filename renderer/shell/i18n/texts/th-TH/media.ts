/**
 * Supplies the Thai texts for choosing pictures and saving covers. The two size messages carry
 * different limits, 15 MB for one and 10 MB with 20 million pixels for the other, as fixed text
 * that must follow any change to those limits.
 */
export const media = {
  'reference.imagePicker.upload': 'เลือกรูปภาพ',
  'reference.imagePicker.remove': 'นำรูปภาพออก',
  'reference.imagePicker.empty': 'ยังไม่มีรูปภาพ',
  'media.cover': 'ปก',
  'media.chooseFailed': 'ไม่สามารถนำรูปภาพเข้ามาได้ โปรดลองอีกครั้งในภายหลัง',
  'media.unsupported': 'ใช้ไฟล์นี้ไม่ได้ โปรดเลือกรูปภาพ PNG, JPG หรือ WebP',
  'media.fileTooLarge': 'รูปภาพใหญ่เกินไป ขนาดสูงสุดคือ 15 MB',
  'media.imageTooLarge': 'รูปภาพใหญ่เกินไป ขนาดสูงสุดคือ 10 MB และ 20 ล้านพิกเซล',
  'media.coverFailed': 'ไม่สามารถบันทึกปกได้ โปรดลองอีกครั้งหรือนำรูปภาพออก',
  'media.novelWithoutCover': 'บันทึกปกไม่สำเร็จ เลือกใหม่ได้ที่ “{menu}”',
}
