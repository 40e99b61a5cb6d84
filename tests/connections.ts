import type { Page } from '@playwright/test'

/** Connections and media tracks that a page has opened and must close again. */
interface Opened {
  peers: RTCPeerConnection[]
  /** All tracks from `getUserMedia`, so those of cameras as well. */
  microphones: MediaStreamTrack[]
}

/**
 * Records which WebRTC connections and microphones the page opens, for the functions below. Call it
 * before the page loads.
 */
export async function trackConnections(page: Page) {
  await page.addInitScript(() => {
    const opened: Opened = { peers: [], microphones: [] }
    const Peer = window.RTCPeerConnection
    window.RTCPeerConnection = class extends Peer {
      constructor(config?: RTCConfiguration) {
        super(config)
        opened.peers.push(this)
      }
    }
    const { mediaDevices } = navigator
    const getUserMedia = mediaDevices.getUserMedia.bind(mediaDevices)
    mediaDevices.getUserMedia = async (constraints) => {
      const stream = await getUserMedia(constraints)
      opened.microphones.push(...stream.getTracks())
      return stream
    }
    Object.assign(window, { opened })
  })
}

export const countOpenConnections = (page: Page) =>
  page.evaluate(() => {
    const { peers } = (window as unknown as { opened: Opened }).opened
    return peers.filter(({ connectionState }) => connectionState !== 'closed').length
  })

export const countOpenMicrophones = (page: Page) =>
  page.evaluate(() => {
    const { microphones } = (window as unknown as { opened: Opened }).opened
    return microphones.filter(({ readyState }) => readyState === 'live').length
  })

/**
 * Returns how much sound the last WebRTC connection has received, and how many audio packets it has
 * sent.
 */
export const audioStats = (page: Page) =>
  page.evaluate(async () => {
    const { peers } = (window as unknown as { opened: Opened }).opened
    const stats = [...((await peers.at(-1)!.getStats()) as Map<string, RTCStats>).values()]
    const find = (type: string) =>
      stats.find((entry) => entry.type === type && 'kind' in entry && entry.kind === 'audio')
    return {
      received:
        (find('inbound-rtp') as RTCInboundRtpStreamStats | undefined)?.totalAudioEnergy ?? 0,
      sent: (find('outbound-rtp') as RTCOutboundRtpStreamStats | undefined)?.packetsSent ?? 0,
    }
  })
