import { HubError, type RequestContext } from '../http'

/**
 * Responds with a file, or with the byte range that the request asks for. Players use ranges to
 * jump within a file.
 */
export function sendFile(call: RequestContext, file: Buffer, type: string) {
  const [, from, to] = /^bytes=(\d+)-(\d*)$/.exec(call.req.header('Range') ?? '') ?? []
  const headers = { 'Content-Type': type, 'Accept-Ranges': 'bytes', 'Cache-Control': 'no-store' }
  if (from === undefined) return call.body(new Uint8Array(file), 200, headers)
  const start = Number(from)
  const end = Math.min(to ? Number(to) : file.length - 1, file.length - 1)
  if (start > end) throw new HubError(416, 'There is no such range')
  return call.body(new Uint8Array(file.subarray(start, end + 1)), 206, {
    ...headers,
    'Content-Range': `bytes ${start}-${end}/${file.length}`,
  })
}
