/*
 * Turns a message that the author sends into a stored run. What has to be awaited, such as the
 * descriptions of pictures and the attached files, is gathered first, because the storing is one
 * synchronous function that runs inside a write transaction. A new message goes through that
 * function once. One that replaces an earlier message goes through it twice: first in a
 * transaction that is rolled back, to learn of a refusal, and then for good.
 */
import {
  type AuthoredTurn,
  type CreatedRun,
  pointsAtSeveral,
  type ToolGroup,
} from '../../../shared/assistant/index.ts'
import { AppIpcError, broadcastToAllWindows, refusal } from '../../ipc/index.ts'
import {
  requireUsableCredential,
  resolveModelCapabilities,
  resolveWorkloadCredential,
} from '../../models/index.ts'
import { accessToWords } from '../../novel/index.ts'
import { assistantRuntimeLanguage, type Connection, type LocalDatabase } from '../../runtime/index.ts'
import { assistantImages } from '../../shell/index.ts'
import { buildSessionAttachmentsPromptContext, listSessionAttachments } from '../attachments/index.ts'
import { forgetTextsNotShown } from '../calls/index.ts'
import { pointedAt, renderReferences } from '../context/references.ts'
import { assistantPorts } from '../ports.ts'
import {
  checkoutMessage,
  findLatestRunId,
  findSubmittedRun,
  getActivePlanSet,
  hasPictures,
  loadToolGroups,
  loadTranscriptSnapshot,
  requireSession,
  type RunTurnContext,
  submitAuthoredTurn,
} from '../record/index.ts'
import { prepareMessageCheckout } from './checkout.ts'
import { modelOfSession } from './session-model.ts'
import { beginTypedCommand } from './typed-command.ts'

/**
 * Makes the run that answers a message of the author's. Run and message are stored before the page hears of them;
 * nothing of a turn that is refused is.
 */
export async function createAuthoredAssistantRun(
  database: LocalDatabase,
  request: AuthoredTurn,
): Promise<CreatedRun> {
  const { sessionId, userMessageId, content, imageIds = [], composerSegments, model = null } = request
  const { replaceMessageId } = request
  // A request that was submitted before gets the run it already has, so sending it again stores
  // nothing more. Its commandInvocation is null then, whatever the message contains.
  const known = database.read((db) => findSubmittedRun(db, request))
  if (known) return { runId: known, commandInvocation: null }
  if (pointsAtSeveral(request.references ?? []))
    throw refusal('several_references', 'Reference at most one source, one report and one template per turn.')
  const pictures = imageIds.length > 0 ? assistantImages() : undefined
  // The assertion holds because the callback runs only for a list that isn't empty, and that is
  // when pictures is set.
  const images = await Promise.all(imageIds.map((id) => pictures!.describe(id)))
  await assistantPorts.weighOwnWords(database, { sessionId, references: request.references ?? [] }, [content])
  const files = await listSessionAttachments(database, sessionId, { replaceMessageId })
  const words = accessToWords(() => database)
  // For a replacement this runs twice, so it must write through its connection alone: the rollback
  // of the first pass takes back nothing else.
  const submit = (connection: Connection): CreatedRun => {
    const session = requireSession(connection, sessionId)
    const { scopeType, projectId } = session
    if (replaceMessageId) {
      // This comes before anything below reads the conversation, so the part ids kept here and the
      // pictures looked for later are those that the checkout leaves.
      checkoutMessage(connection, sessionId, replaceMessageId)
      const { parts } = loadTranscriptSnapshot(connection, sessionId)
      forgetTextsNotShown(connection, sessionId, new Set(parts.map(({ id }) => id)))
    }
    const { provider, modelId } = requireUsableCredential(
      resolveWorkloadCredential(connection, 'daily_driver', model ?? modelOfSession(connection, session)),
    )
    const language = assistantRuntimeLanguage(request.language ?? 'zh-CN')
    // Has to come before turnContext, which carries the result on to neededGroups and into the
    // stored run.
    const commandInvocation = beginTypedCommand(connection, session, content, language)
    const turnContext: RunTurnContext = {
      model,
      language: request.language ?? 'zh-CN',
      enabledSkillNames: request.enabledSkillNames ?? [],
      references: request.references ?? [],
      commandInvocation,
      creationToolMode: 'blank',
    }
    const { apiMode, supportVisual } = resolveModelCapabilities(provider)
    // Pictures that are already in the conversation count too: a message of plain text is refused
    // if an earlier one still holds a picture and the model can't see.
    if (!supportVisual && (images.length > 0 || hasPictures(connection, sessionId)))
      throw refusal('image_model_required', 'IMAGE_MODEL_REQUIRED')
    const scope = { sessionId, scopeType, projectId }
    if (files.length > 0) loadToolGroups(connection, sessionId, ['files'])
    loadToolGroups(connection, sessionId, neededGroups(turnContext))
    // An empty part is dropped before joining, so attachments without references give just their
    // own text, with no blank line ahead of it.
    const referenceContext = [
      renderReferences(connection, scope, pointedAt(turnContext.references, composerSegments), language),
      buildSessionAttachmentsPromptContext(files, language),
    ]
      .filter(Boolean)
      .join('\n')
    const turn = { sessionId, userMessageId, content, images, composerSegments, referenceContext }
    const { runId } = submitAuthoredTurn(connection, {
      ...turn,
      role: 'author',
      turnContext,
      origin: 'author',
      providerId: provider.id,
      modelId,
      apiMode,
    })
    return { runId, commandInvocation }
  }
  if (!replaceMessageId) return words.write(submit)

  const hasPlan = () => database.read((db) => getActivePlanSet(db, sessionId) !== null)
  const hadPlan = hasPlan()
  // Read before the awaits below, during which another window can submit. If this is run A and the
  // write then finds run B as the latest, it ends in CONFLICT and stores nothing.
  const lastRunId = database.read((db) => findLatestRunId(db, sessionId))
  await rehearse(database, submit)
  await prepareMessageCheckout(database, sessionId, replaceMessageId)
  const created = await words.write((connection) => {
    // Whoever takes a message back means what followed it then, and nothing that another window has sent since.
    if (findLatestRunId(connection, sessionId) !== lastRunId)
      throw new AppIpcError('CONFLICT', 'The conversation has gone on meanwhile. Please retry.')
    return submit(connection)
  })
  // Pages are told only when a plan was active before and none is now. It is checked after the
  // write, so they never hear of a change that was rolled back.
  if (hadPlan && !hasPlan())
    broadcastToAllWindows('aiAssistantActivePlanChanged', { sessionId, batchId: null })
  return created
}

/** The model could load them itself, which would cost a request. */
function neededGroups({ commandInvocation, references }: RunTurnContext): ToolGroup[] {
  // Tested first because it needs both groups; a research reference beside it adds nothing.
  // Without a command, a single research_report among the references is enough for research, and a
  // list without such types gives no group.
  if (commandInvocation?.slug === 'extract-template') return ['research', 'templates']
  const isResearch =
    commandInvocation?.slug === 'deconstruct' ||
    references.some(({ type }) => ['research_source', 'research_report', 'deconstruction'].includes(type))
  return isResearch ? ['research'] : []
}

/** Does it all and takes it back. What is refused must not have stopped the answer that it would have replaced. */
async function rehearse(database: LocalDatabase, submit: (connection: Connection) => unknown): Promise<void> {
  // Thrown on purpose once submit has succeeded, since an error is what rolls the transaction
  // back. The rejection is expected to carry this very object as its cause, and comparing by
  // identity keeps any other error from passing for success.
  const end = new Error('Rehearsed')
  const refused = await database
    .writeTransaction((connection) => {
      submit(connection)
      throw end
    })
    .catch((error: Error) => (error.cause === end ? null : error))
  if (refused) throw refused
}
