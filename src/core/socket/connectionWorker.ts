/*
 * Carries out each batch of orders in sequence, and posts every report back.
 */
import { runConnection, type SocketOrder } from './connection'

const take = runConnection((report) => postMessage(report))
addEventListener('message', ({ data }: MessageEvent<SocketOrder[]>) => data.forEach(take))
