/* What tests ask of the hub: what it was told, and how it is to misbehave next. */

export interface JournalEntry {
  method: string
  /** Path and query, as it arrived. */
  path: string
  headers: Record<string, string>
  /** The parsed JSON, the text when it isn't JSON, or undefined. */
  body: unknown
  status: number
}

interface Fault {
  call: string
  times: number
  delay?: number
  held?: Promise<void>
  isLost?: boolean
  answer?: () => Response
}

const JOURNAL_LIMIT = 2000

export class Journal {
  entries: JournalEntry[] = []

  add(entry: JournalEntry) {
    this.entries.push(entry)
    if (this.entries.length > JOURNAL_LIMIT) this.entries.shift()
  }

  /** The calls to `METHOD /path` so far; the path is without `/api` and matches from its start. */
  of(call: string): JournalEntry[] {
    return this.entries.filter((entry) => matches(call, entry.method, entry.path))
  }

  clear() {
    this.entries = []
  }
}

export class Faults {
  private list: Fault[] = []
  private heldEchoes: (() => void)[] | null = null
  refuseSockets = false
  /** Cameras send no new pictures, though the lines to their viewers stand. */
  freezeCameras = false
  /** Pages of panels and their widgets get new ids whenever they are stored, as some hubs do it. */
  renewIds = false

  /** The next `times` calls to `METHOD /path` fail. A text body is sent as HTML. */
  fail(call: string, status: number, body: object | string = { error: 'Failure' }, times = 1) {
    const text = typeof body === 'string' ? body : JSON.stringify(body)
    const type = typeof body === 'string' ? 'text/html' : 'application/json'
    const answer = () => new Response(text, { status, headers: { 'Content-Type': type } })
    this.list.push({ call, times, answer })
  }

  /** The next `times` calls to `METHOD /path` are carried out, but their answers get lost. */
  lose(call: string, times = 1) {
    this.list.push({ call, times, isLost: true })
  }

  /** The next `times` calls to `METHOD /path` are answered `ms` late. */
  delay(call: string, ms: number, times = 1) {
    this.list.push({ call, times, delay: ms })
  }

  /** Calls to `METHOD /path` aren't answered until the returned function runs. */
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

  /** Keeps back what the hub would report of changed values, until the returned function runs. */
  holdEchoes(): () => void {
    this.heldEchoes ??= []
    return () => {
      const held = this.heldEchoes ?? []
      this.heldEchoes = null
      held.forEach((echo) => echo())
    }
  }

  echo(send: () => void) {
    if (this.heldEchoes) this.heldEchoes.push(send)
    else send()
  }

  take(method: string, path: string): Fault[] {
    const due = this.list.filter((fault) => matches(fault.call, method, path))
    due.forEach((fault) => fault.times--)
    this.list = this.list.filter((fault) => fault.times > 0)
    return due
  }

  clear() {
    this.list = []
    this.refuseSockets = false
    this.freezeCameras = false
    this.renewIds = false
    this.holdEchoes()()
  }
}

function matches(call: string, method: string, path: string): boolean {
  const [wantedMethod, wantedPath = ''] = call.split(' ')
  const plain = path.replace(/^\/api/, '')
  return wantedMethod === method && (plain === wantedPath || plain.split('?')[0] === wantedPath)
}
