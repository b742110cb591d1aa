export { AskQuestionGroup } from './ask-question-group.tsx'
export { AskToolRenderer } from './ask-tool.tsx'
