/**
 * Chinese remarks on the assistant's earlier work. Here {count} sits inside the sentence with its
 * counting word, so 2 linked entries read "关联了 2 个资料".
 */
export const earlier = {
  'ai.assistant.earlier.tooLong': '太长了。',
  'ai.assistant.earlier.hidden': '到书的后面才讲。',
  'ai.assistant.earlier.replacedBy': '后来改写为',
  'ai.assistant.earlier.stale': '已过时',
  'ai.assistant.earlier.superseded': '已被取代',
  'ai.assistant.earlier.unlinkedEvents': '没有人物参与的事件',
  'ai.assistant.earlier.linked': '关联了 {count} 个资料',
  'ai.assistant.earlier.notFound': '有 {count} 个找不到',
  'ai.assistant.earlier.continued': '继续工作',
  'ai.assistant.earlier.above': '这次调用在对话更前面。往上翻到那里，这里就会显示。',
  'ai.assistant.earlier.made': '当时添加的内容',
}
