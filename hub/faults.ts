/* Tools for tests: the requests that the hub has received, and ways to make the next ones fail. */

export interface JournalEntry {
  method: string
  /** Path and query, as the client sent them. */
  path: string
  headers: Record<string, string>
  /** The parsed JSON, or the text if it isn't JSON. Undefined for GET requests and file uploads. */
  body: unknown
  status: number
}

interface Fault {
  call: string
  times: number
  delay?: number
  held?: Promise<void>
  isLost?: boolean
  confirmation?: string
  answer?: () => Response
}

const JOURNAL_LIMIT = 2000

export class Journal {
  entries: JournalEntry[] = []

  add(entry: JournalEntry) {
    this.entries.push(entry)
    if (this.entries.length > JOURNAL_LIMIT) this.entries.shift()
  }

  /**
   * Returns the requests to `METHOD /path` so far. The path is written without `/api`, and its
   * query can be left out.
   */
  of(call: string): JournalEntry[] {
    return this.entries.filter((entry) => matches(call, entry.method, entry.path))
  }

  clear() {
    this.entries = []
  }
}

export class Faults {
  private list: Fault[] = []
  private heldEvents: (() => void)[] | null = null
  private omissions: { source: string; fields: string[] }[] = []
  refuseSockets = false
  /** While this is true, cameras send no new frames, although their viewers stay connected. */
  freezeCameras = false
  /**
   * While this is true, the pages of wall panels and their widgets get new ids each time they are
   * saved. Some real hubs do this, so the editor has to handle it.
   */
  renewIds = false

  /** Lets the next `times` requests to `METHOD /path` fail. A text as `body` is sent as HTML. */
  fail(call: string, status: number, body: object | string = { error: 'Failure' }, times = 1) {
    const text = typeof body === 'string' ? body : JSON.stringify(body)
    const type = typeof body === 'string' ? 'text/html' : 'application/json'
    const answer = () => new Response(text, { status, headers: { 'Content-Type': type } })
    this.list.push({ call, times, answer })
  }

  /** Carries out the next `times` requests to `METHOD /path`, but loses their responses. */
  lose(call: string, times = 1) {
    this.list.push({ call, times, isLost: true })
  }

  /**
   * Carries out the next `times` requests to `METHOD /path`, but responds only with `confirmation`
   * instead of the record. Some hubs do so for each change.
   */
  confirm(call: string, confirmation = 'OK', times = 1) {
    this.list.push({ call, times, confirmation })
  }

  /** Delays the next `times` requests to `METHOD /path` by `ms`. */
  delay(call: string, ms: number, times = 1) {
    this.list.push({ call, times, delay: ms })
  }

  /** Holds back requests to `METHOD /path` until the returned function runs. */
  hold(call: string): () => void {
    let release = () => {}
    const held = new Promise<void>((resolve) => (release = resolve))
    const fault = { call, times: Infinity, held }
    this.list.push(fault)
    return () => {
      this.list = this.list.filter((other) => other !== fault)
      release()
    }
  }

  /**
   * Leaves these fields out of all later responses to `METHOD /path`, or out of all later events
   * with this name, wherever they are in them. Many hubs send less than this one.
   */
  omit(source: string, ...fields: string[]) {
    this.omissions.push({ source, fields })
  }

  /** Removes the fields that a test has omitted from the JSON of a response or event. */
  reduce(json: unknown, eventOrMethod: string, path = ''): unknown {
    const fields = this.omittedFields(eventOrMethod, path)
    if (fields.length === 0 || json === undefined) return json
    return JSON.parse(JSON.stringify(json), (key, value: unknown) =>
      fields.includes(key) ? undefined : value,
    )
  }

  omittedFields(eventOrMethod: string, path = ''): string[] {
    return this.omissions
      .filter(({ source }) => matches(source, eventOrMethod, path))
      .flatMap(({ fields }) => fields)
  }

  /** Holds back the events of changed values until the returned function runs. */
  holdValueEvents(): () => void {
    this.heldEvents ??= []
    return () => {
      const held = this.heldEvents ?? []
      this.heldEvents = null
      held.forEach((echo) => echo())
    }
  }

  sendValueEvent(send: () => void) {
    if (this.heldEvents) this.heldEvents.push(send)
    else send()
  }

  take(method: string, path: string): Fault[] {
    const matchingFaults = this.list.filter((fault) => matches(fault.call, method, path))
    matchingFaults.forEach((fault) => fault.times--)
    this.list = this.list.filter((fault) => fault.times > 0)
    return matchingFaults
  }

  clear() {
    this.list = []
    this.omissions = []
    this.refuseSockets = false
    this.freezeCameras = false
    this.renewIds = false
    this.holdValueEvents()()
  }
}

function matches(call: string, method: string, path: string): boolean {
  const [wantedMethod, wantedPath = ''] = call.split(' ')
  const plainPath = path.replace(/^\/api/, '')
  return (
    wantedMethod === method && (plainPath === wantedPath || plainPath.split('?')[0] === wantedPath)
  )
}
