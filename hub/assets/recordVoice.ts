import { execFileSync } from 'node:child_process'
import { writeFileSync } from 'node:fs'
import { toIvf } from './ivf'

/*
 * Makes the voice of the visitor at the front door, for calls with the doorphone:
 *   npx tsx hub/assets/recordVoice.ts
 * Run it again after the words have changed. It needs an `ffmpeg` with the speech synthesis
 * `flite`, such as Debian's. The file contains Opus, 60 ms a frame.
 */

const WORDS = 'Hello? I have a parcel for you. Could you open the gate, please?'
const SECONDS = 8
const FRAME_MS = 60

const speech = ['-f', 'lavfi', '-i', `flite=voice=rms:text='${WORDS}'`]
const pause = ['-af', `adelay=400,apad=whole_dur=${SECONDS}`]
const opus = [
  '-c:a',
  'libopus',
  '-b:a',
  '16k',
  '-application',
  'voip',
  '-frame_duration',
  `${FRAME_MS}`,
]
const ogg = execFileSync('ffmpeg', [...speech, ...pause, ...opus, '-f', 'ogg', 'pipe:1'])

// The first two packets are headers, not sound.
const file = new URL('front-door-voice.ivf', import.meta.url)
const voice = toIvf('OPUS', { frameMs: FRAME_MS, frames: packetsOf(ogg).slice(2) })
writeFileSync(file, voice)
console.log(file.pathname, voice.length)

function packetsOf(ogg: Buffer): Buffer[] {
  const packets: Buffer[] = []
  let packet: Buffer[] = []
  for (let page = 0; page < ogg.length;) {
    const lengths = ogg.subarray(page + 27, page + 27 + ogg[page + 26]!)
    let at = page + 27 + lengths.length
    for (const length of lengths) {
      packet.push(ogg.subarray(at, at + length))
      at += length
      // A segment of 255 bytes means that the packet goes on in the next segment.
      if (length === 255) continue
      packets.push(Buffer.concat(packet))
      packet = []
    }
    page = at
  }
  return packets
}
