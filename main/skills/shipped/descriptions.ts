/*
 * Holds short descriptions of the shipped skills in Japanese, Korean, Vietnamese and Thai, and
 * looks one up by skill name and language. The outer key is the language tag and the inner key is
 * the skill's name, the same in each language, so only the text is translated. The four tables
 * cover the same skills, and a new or renamed skill needs its entry in each of them. Both levels
 * are Partial, so the type checker doesn't report an entry that was forgotten; the lookup then
 * simply finds nothing.
 */
import type { Language } from '../../../shared/text/index.ts'

/**
 * What a shipped skill does, for authors in whose language it isn't written. The assistant reads the skill's own
 * description, which also says when to use it.
 */
const DESCRIPTIONS: Partial<Record<Language, Partial<Record<string, string>>>> = {
  'ja-JP': {
    'create-novel': '思いついたことを、人物、関係、ストーリーライン、プロットのそろった作品にします。',
    'create-novel-from-template':
      'テンプレートの変わる部分を埋め、作品の計画を用意します。作るのは確認のあとです。',
    'create-skill':
      'やり方や決まりごと、文体をスキルに書き、アシスタントがこれからもそのとおりにするようにします。',
    deconstruct: '読み込んだ本や公開ページを読み、なぜ面白いのかを根拠つきのレポートにまとめます。',
    'extract-template': '研究レポートの手法や自分の設計を、何度も使えるテンプレートにします。',
    'chapter-plan': '一章から八章まで、転換と流れ、まだ明かさないことを決めます。',
    'chapter-sync':
      '章で起きたこと、人物の状態、誰が何を知っているかを書き留め、あとの章で食い違わないようにします。',
    'implement-chapter-plan': '計画に沿って一章を書きます。書きかけの章の続きも書きます。',
    'prose-craft': '本文を書く前に、まず場面を考え抜きます。機械が書いたような文や、不自然な会話も直します。',
    'revision-critic': '書いた文章を読み、いちばん惜しいところを選んで、理由と直し方を示します。',
    'story-architect': '人物、関係、勢力、伏線、プロットを組み立て、中だるみや薄い人物を直します。',
    'style-voice-keeper': '新しい本文を、これまでの章と同じ声で書きます。声がずれた章も見つけます。',
    'style-hardboiled-crisp':
      '短い文と固い事実。語り手は口が悪く、気持ちは一言も書かず、会話は駆け引きになります。',
    'style-plain-realism':
      '時刻、賃金、食事、道のりを正確に。たとえは使わず、大事なことほど家事のあいだにさらりと書きます。',
    'style-cinematic-montage':
      '一段落に一つの画。見えるものと聞こえるものだけを書き、心の中には入らず、物と音で切り替えます。',
    'style-classical-refined':
      '釣り合いのとれた長い文、行き届いた礼儀、静かな皮肉。怒りも喜びも、お茶や席順に表れます。',
    'style-lyrical-flowing':
      '音や匂いや昔のことを一息に運ぶ長い文。会話は地の文に溶け、同じ物が何度も現れます。',
    'style-web-novel-fast':
      '一行目から事件。短い段落で進み、目的と賭けと勝ち負けがはっきりし、章の終わりで引きつけます。',
  },
  'ko-KR': {
    'create-novel': '떠오른 생각을 인물, 관계, 플롯 라인, 개요가 갖춰진 작품으로 만듭니다.',
    'create-novel-from-template':
      '템플릿의 바뀌는 부분을 채우고 작품 계획을 준비합니다. 확인한 뒤에 만듭니다.',
    'create-skill': '방법이나 규칙, 문체를 스킬로 적어 두어 도우미가 앞으로도 그대로 따르게 합니다.',
    deconstruct: '가져온 책이나 공개된 웹페이지를 읽고, 왜 재미있는지 근거와 함께 보고서로 정리합니다.',
    'extract-template': '연구 보고서의 기법이나 직접 만든 설계를 여러 번 쓸 수 있는 템플릿으로 만듭니다.',
    'chapter-plan': '한 장에서 여덟 장까지 전환점과 흐름, 아직 밝히지 않을 것을 정합니다.',
    'chapter-sync':
      '장에서 일어난 일, 인물의 상태, 누가 무엇을 아는지 적어 두어 뒤의 장이 어긋나지 않게 합니다.',
    'implement-chapter-plan': '계획에 따라 한 장을 씁니다. 쓰다 만 장도 이어서 씁니다.',
    'prose-craft': '본문을 쓰기 전에 장면부터 충분히 생각합니다. 기계가 쓴 듯한 글과 어색한 대화도 고칩니다.',
    'revision-critic': '써 둔 글을 읽고 가장 아쉬운 곳을 골라 이유와 고치는 법을 알려 줍니다.',
    'story-architect': '인물, 관계, 세력, 복선, 개요를 짜고, 늘어지는 중반과 밋밋한 인물을 고칩니다.',
    'style-voice-keeper': '새 본문을 지금까지의 장과 같은 목소리로 씁니다. 목소리가 달라진 장도 찾습니다.',
    'style-hardboiled-crisp':
      '짧은 문장과 단단한 사실. 서술자는 입이 거칠고, 감정은 한마디도 쓰지 않으며, 대화는 흥정 같습니다.',
    'style-plain-realism':
      '시각, 품삯, 끼니, 거리를 정확하게. 비유는 쓰지 않고, 큰일도 집안일 사이에 지나가듯 적습니다.',
    'style-cinematic-montage':
      '한 문단에 한 장면. 보이고 들리는 것만 쓰고, 마음속에는 들어가지 않으며, 사물과 소리로 넘어갑니다.',
    'style-classical-refined':
      '균형 잡힌 긴 문장, 빈틈없는 예의, 조용한 풍자. 노여움도 기쁨도 차와 자리에 드러납니다.',
    'style-lyrical-flowing':
      '소리와 냄새와 지난 일을 한 호흡에 싣는 긴 문장. 대화는 서술에 녹아들고, 같은 물건이 거듭 나타납니다.',
    'style-web-novel-fast':
      '첫 줄부터 사건. 짧은 문단으로 나아가고, 목표와 승패가 분명하며, 장의 끝에서 다음을 궁금하게 합니다.',
  },
  'vi-VN': {
    'create-novel': 'Biến một ý tưởng thành tác phẩm có nhân vật, quan hệ, tuyến truyện và dàn ý.',
    'create-novel-from-template':
      'Điền những phần thay đổi của mẫu và chuẩn bị kế hoạch cho tác phẩm. Chỉ tạo sau khi bạn xác nhận.',
    'create-skill':
      'Ghi một cách làm, một bộ quy tắc hay một văn phong thành kỹ năng để trợ lý luôn làm theo.',
    deconstruct:
      'Đọc sách đã nhập hoặc trang web công khai, rồi viết báo cáo có dẫn chứng về lý do sách hay.',
    'extract-template':
      'Biến thủ pháp trong báo cáo nghiên cứu, hoặc thiết kế của bạn, thành mẫu dùng được nhiều lần.',
    'chapter-plan': 'Lên kế hoạch cho một đến tám chương: bước ngoặt, diễn biến và điều chưa được tiết lộ.',
    'chapter-sync':
      'Ghi lại chuyện xảy ra trong chương, tình trạng nhân vật và ai biết điều gì, để các chương sau không viết sai.',
    'implement-chapter-plan': 'Viết cả chương theo kế hoạch, hoặc viết tiếp một chương dang dở.',
    'prose-craft':
      'Nghĩ kỹ về cảnh trước khi viết. Cũng sửa những đoạn đọc như máy viết và lời thoại gượng gạo.',
    'revision-critic': 'Đọc phần đã viết, chọn ra những chỗ đáng tiếc nhất, nói lý do và cách sửa.',
    'story-architect':
      'Dựng và sửa nhân vật, quan hệ, phe phái, phục bút và dàn ý, kể cả đoạn giữa bị chậm hay nhân vật nhạt.',
    'style-voice-keeper': 'Giữ cho phần viết mới cùng giọng với các chương cũ, và tìm chương bị lệch giọng.',
    'style-hardboiled-crisp':
      'Câu ngắn, sự việc cứng. Người kể độc miệng, không một lời về cảm xúc, đối thoại như mặc cả.',
    'style-plain-realism':
      'Giờ giấc, tiền công, bữa ăn, quãng đường đều chính xác. Không so sánh, chuyện lớn được nhắc thoáng qua giữa việc nhà.',
    'style-cinematic-montage':
      'Mỗi đoạn một cảnh quay. Chỉ viết điều nhìn và nghe thấy, không vào nội tâm, chuyển cảnh bằng đồ vật và âm thanh.',
    'style-classical-refined':
      'Câu dài cân đối, lễ nghi chu toàn, mỉa mai kín đáo. Giận hay vui chỉ hiện ra qua chén trà và chỗ ngồi.',
    'style-lyrical-flowing':
      'Câu dài cuốn theo âm thanh, mùi hương và chuyện cũ trong một hơi. Lời thoại hòa vào lời kể, một đồ vật trở đi trở lại.',
    'style-web-novel-fast':
      'Rắc rối ngay dòng đầu. Đoạn ngắn, mục tiêu và thắng thua rõ ràng, cuối chương khiến người đọc muốn đọc tiếp.',
  },
  'th-TH': {
    'create-novel': 'เปลี่ยนความคิดให้เป็นนิยายที่มีตัวละคร ความสัมพันธ์ เส้นเรื่อง และโครงเรื่อง',
    'create-novel-from-template': 'เติมส่วนที่เปลี่ยนได้ของเทมเพลตและเตรียมแผนของนิยาย โดยจะสร้างเมื่อคุณยืนยันแล้ว',
    'create-skill': 'เขียนวิธีทำงาน กฎ หรือสำนวนไว้เป็นทักษะ เพื่อให้ผู้ช่วยทำตามต่อไป',
    deconstruct: 'อ่านหนังสือที่นำเข้าหรือหน้าเว็บสาธารณะ แล้วเขียนรายงานพร้อมหลักฐานว่าทำไมจึงสนุก',
    'extract-template': 'เปลี่ยนวิธีการในรายงานการศึกษาหรือการออกแบบของคุณให้เป็นเทมเพลตที่ใช้ซ้ำได้',
    'chapter-plan': 'วางแผนหนึ่งถึงแปดตอน ทั้งจุดเปลี่ยน ลำดับเหตุการณ์ และเรื่องที่ยังไม่เปิดเผย',
    'chapter-sync': 'บันทึกสิ่งที่เกิดขึ้นในตอน สภาพของตัวละคร และใครรู้อะไร เพื่อให้ตอนต่อไปไม่ผิดพลาด',
    'implement-chapter-plan': 'เขียนทั้งตอนตามแผน หรือเขียนต่อจากตอนที่ค้างไว้',
    'prose-craft': 'คิดฉากให้ชัดก่อนเขียน และแก้ข้อความที่อ่านเหมือนเครื่องเขียนหรือบทสนทนาที่ไม่เป็นธรรมชาติ',
    'revision-critic': 'อ่านสิ่งที่เขียนแล้ว เลือกจุดที่น่าเสียดายที่สุด บอกเหตุผลและวิธีแก้',
    'story-architect': 'สร้างและแก้ตัวละคร ความสัมพันธ์ กลุ่มอำนาจ การปูเรื่อง และโครงเรื่อง รวมถึงช่วงกลางที่ยืดเยื้อ',
    'style-voice-keeper': 'เขียนเนื้อหาใหม่ให้เป็นเสียงเดียวกับตอนเดิม และหาตอนที่เสียงเพี้ยนไป',
    'style-hardboiled-crisp': 'ประโยคสั้น ข้อเท็จจริงหนักแน่น ผู้เล่าปากร้าย ไม่เอ่ยถึงความรู้สึก บทสนทนาเหมือนต่อราคา',
    'style-plain-realism':
      'เวลา ค่าแรง มื้ออาหาร และระยะทางล้วนแม่นยำ ไม่มีการเปรียบเปรย เรื่องใหญ่ถูกเอ่ยผ่าน ๆ ระหว่างงานบ้าน',
    'style-cinematic-montage': 'หนึ่งย่อหน้าหนึ่งภาพ เขียนเฉพาะสิ่งที่เห็นและได้ยิน ไม่เข้าไปในใจตัวละคร ตัดฉากด้วยสิ่งของและเสียง',
    'style-classical-refined':
      'ประโยคยาวที่สมดุล มารยาทครบถ้วน ประชดอย่างเงียบ ๆ ความโกรธและความยินดีเผยผ่านน้ำชาและที่นั่ง',
    'style-lyrical-flowing':
      'ประโยคยาวที่พาเสียง กลิ่น และอดีตไปในลมหายใจเดียว บทสนทนากลืนไปกับการเล่า สิ่งของชิ้นเดิมกลับมาซ้ำ ๆ',
    'style-web-novel-fast': 'มีเรื่องตั้งแต่บรรทัดแรก ย่อหน้าสั้น เป้าหมายและแพ้ชนะชัดเจน ท้ายตอนทำให้อยากอ่านต่อ',
  },
}

/**
 * Answers undefined instead of falling back to another language, so the caller has to choose what
 * to show then. The optional chaining covers a language that has no table, and the plain index
 * covers a skill that its table doesn't list. For example, 'chapter-plan' with 'ko-KR' gives the
 * Korean sentence, 'chapter-plan' with a language outside the four gives undefined, and so does a
 * retired name such as 'novel-pitch' with 'ko-KR'. The name must match the key exactly, hyphens
 * included.
 */
export const shippedDescription = (skill: string, language: Language): string | undefined =>
  DESCRIPTIONS[language]?.[skill]
