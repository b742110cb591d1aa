import { type Connection, definePorts } from '../../runtime/index.ts'

/** What tool calls ask of subjects that come after them. */
interface CallPorts {
  /** Throws when a run that another one sent out may not act any longer. */
  assertDelegationAuthorization(connection: Connection, runId: string): void
}

export const { ports: callPorts, connect: connectCallPorts } = definePorts<CallPorts>({
  assertDelegationAuthorization: () => {},
})
