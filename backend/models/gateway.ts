/*
 * Puts one scripted model behind the sign-in of the backend: a remote call lists the models, and
 * an HTTP route asks them. Both turn the access token in the authorization header into an account
 * and refuse when there is none. The accounts share the script and its record of requests, while a
 * set in memory holds those whose answer is still being streamed.
 */
import type { IncomingMessage } from 'node:http'
import { create, type MessageInitShape } from '@bufbuild/protobuf'
import { Code, ConnectError, type ConnectRouter } from '@connectrpc/connect'
import { LLMGatewayService, ListModelsResponseSchema } from '../../proto/index.ts'
import { type HttpAnswer, readText } from '../http.ts'
import type { ModelScript } from './script.ts'
import { type AskedRequest, createScriptedModel, refuse } from './scripted-model.ts'

/** What the models of the backend say, and which of them there are. */
export interface GatewayScript extends ModelScript {
  catalog?: MessageInitShape<typeof ListModelsResponseSchema>
}

interface ModelGateway {
  requests: readonly AskedRequest[]
  serve(router: ConnectRouter): void
  /** Stands under "/v1/" of the HTTP API. */
  route(request: IncomingMessage, path: string): Promise<HttpAnswer>
}

const ONLY_MODEL = { id: 'scripted', displayName: 'Scripted', maxContextTokens: 128_000 }
const PROFILES = ['daily_driver', 'easy', 'complex']
const IDENTITY = /^[\w.:-]{1,128}$/

/** Answers each account's requests one at a time, and refuses any other meanwhile. */
export function createModelGateway(
  { catalog = { models: [ONLY_MODEL] }, ...script }: GatewayScript,
  accountOf: (accessToken: string) => string | undefined,
): ModelGateway {
  const model = createScriptedModel(script)
  const served = new Set<string>()
  const workloadDefaults = PROFILES.map((profile) => ({ profile, modelId: catalog.models?.[0]?.id }))
  // The catalog is spread last, so defaults that a script names itself replace those made here,
  // which point each profile to the first model.
  const models = create(ListModelsResponseSchema, { workloadDefaults, ...catalog })
  const callerOf = (authorization = '') => accountOf(authorization.replace(/^Bearer /, ''))

  return {
    requests: model.requests,
    serve(router) {
      router.service(LLMGatewayService, {
        listModels(_, { requestHeader }) {
          if (!callerOf(requestHeader.get('authorization') ?? ''))
            throw new ConnectError('sign in first', Code.Unauthenticated)
          return models
        },
      })
    },
    async route(request, path) {
      const account = callerOf(request.headers.authorization)
      const text = await readText(request)
      if (!account) return refuse(401, 'Sign in first.', 'authentication_required')
      if (!IDENTITY.test(String(request.headers['x-quillvane-operation'])))
        return refuse(400, 'The request does not say what it belongs to.')
      // Nothing is awaited from here until the account is added, so two requests of one account
      // cannot both pass. An await in between would let them.
      if (served.has(account)) return refuse(429, 'Another request of this account is being answered.')
      const answer = model.ask(path, text, '')
      const { body } = answer
      // An answer that is no stream is complete already, so it never takes the account's place.
      if (typeof body !== 'function') return answer
      served.add(account)
      return {
        ...answer,
        async *body(reader) {
          // A generator that is abandoned midway does not reach the line after yield*, so a reader
          // who leaves has to free the account here. Deleting it twice does no harm.
          reader.addEventListener('abort', () => served.delete(account))
          yield* body(reader)
          served.delete(account)
        },
      }
    },
  }
}
