/**
 * What a subject asks of subjects that come after it. It declares each question with a neutral answer, and the
 * later subject connects its own while the program loads. A port connected twice is a fault of the program;
 * whoever connects gets back what disconnects again, for tests.
 */
interface PortTable<Ports extends object> {
  /** The answers as they stand now: ask through this object, never keep a member of it. */
  readonly ports: Readonly<Ports>
  readonly connect: (answers: Partial<Ports>) => () => void
}

const unanswered = new Set<string>()

/** The ports that nobody has connected yet, for a test that loads the whole program. */
export const unansweredPorts = (): string[] => [...unanswered].sort()

export function definePorts<Ports extends object>(neutral: Ports): PortTable<Ports> {
  const ports = { ...neutral }
  const connected = new Set<string>()
  for (const name of Object.keys(neutral)) unanswered.add(name)
  return {
    ports,
    connect(answers) {
      const names = Object.keys(answers)
      for (const name of names) {
        if (connected.has(name)) throw new Error(`The port ${name} is connected twice.`)
      }
      for (const name of names) {
        connected.add(name)
        unanswered.delete(name)
      }
      Object.assign(ports, answers)
      return () => {
        for (const name of names) {
          connected.delete(name)
          unanswered.add(name)
          if (name in neutral) Object.assign(ports, { [name]: neutral[name as keyof Ports] })
          else delete ports[name as keyof Ports]
        }
      }
    },
  }
}
