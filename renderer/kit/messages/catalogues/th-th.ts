/*
 * Holds the kit's Thai texts by message id, which `catalogue` turns into the records that lookups
 * read.
 */
import { catalogue } from '../message.ts'

export const thComponentMessages = catalogue({
  '@velmor.button.loading': 'กำลังโหลด',
  '@velmor.dialog.close': 'ปิด',
  '@velmor.dropdownMenu.back': 'ย้อนกลับ',
  '@velmor.dropdownMenu.label': 'เมนู',
  '@velmor.input.readOnly': 'อ่านอย่างเดียว',
  '@velmor.input.statusButton.error': 'รายละเอียดข้อผิดพลาด',
  '@velmor.input.statusButton.success': 'รายละเอียดความสำเร็จ',
  '@velmor.input.statusButton.warning': 'รายละเอียดคำเตือน',
  '@velmor.multiSelector.selectAll': 'เลือกทั้งหมด',
  '@velmor.multiSelector.selectedCount': 'เลือกแล้ว {count} รายการ',
  '@velmor.numberInput.clearLabel': 'ล้าง {label}',
  '@velmor.numberInput.decrementLabel': 'ลด {label}',
  '@velmor.numberInput.incrementLabel': 'เพิ่ม {label}',
  '@velmor.slider.maximumValue': 'ค่าสูงสุด',
  '@velmor.slider.minimumValue': 'ค่าต่ำสุด',
  '@velmor.spinner.loading': 'กำลังโหลด',
  '@velmor.switch.loading': 'กำลังโหลด',
  '@velmor.textArea.characterCount': '{count} จาก {maxLength} อักขระ',
  '@velmor.textInput.clearLabel': 'ล้าง {label}',
})
