import type { SocketOrder, SocketReport } from './connection'

/**
 * The way to the connection, which runs beside the page: a home of chatty sensors must not keep a
 * slow tablet from answering a finger. Opened once, since an update may take the file away.
 */
export function openLine(hear: (report: SocketReport) => void): (order: SocketOrder) => void {
  const worker = startWorker()
  if (!worker) {
    const running = import('./connection').then(({ runConnection }) => runConnection(hear))
    return (order) => void running.then((take) => take(order))
  }
  worker.addEventListener('message', ({ data }: MessageEvent<SocketReport>) => hear(data))

  function post(list: SocketOrder[]) {
    try {
      worker!.postMessage(list)
    } catch {
      // Reactive records can't be handed over as they are; the hub gets them as JSON anyway.
      if (list.length > 1) list.forEach((order) => post([order]))
      else worker!.postMessage(JSON.parse(JSON.stringify(list)))
    }
  }

  const orders: SocketOrder[] = []
  return (order) => {
    orders.push(order)
    // A page that opens joins the rooms of many devices at once.
    if (orders.length === 1) queueMicrotask(() => post(orders.splice(0)))
  }
}

/** A page that a shell loads from a file may have none, and tests run without. */
function startWorker(): Worker | null {
  try {
    return new Worker(new URL('./connectionWorker.ts', import.meta.url), { type: 'module' })
  } catch {
    return null
  }
}
