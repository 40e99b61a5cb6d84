import type { Home, SentDevice } from './home'

/* The requests that the assistant understands. It only looks for certain words. */

export interface AssistantReply {
  content: string
  intent?: string
  confidence?: number
}

type Request = [
  words: RegExp,
  intent: string,
  answer: (home: Home, said: string, match: RegExpExecArray) => string | null,
]

const requests: Request[] = [
  [
    /\b(good night|good morning|movie night|leaving|coming home|\w+ scene)\b/,
    'scene.run',
    runScene,
  ],
  [/\b(?:turn|switch) (on|off)\b|\blights? (on|off)\b/, 'device.switch', switchDevices],
  [/\b(open|close|lower|raise)\b/, 'cover.move', moveCovers],
  [/temperature|how (?:warm|cold)/, 'climate.read', tellTemperature],
  [/cameras?/, 'camera.show', tellCameras],
  [/\b(hello|hi|hey)\b/, 'greeting', () => 'Hello! What can I do for you?'],
  [/thank/, 'thanks', () => 'With pleasure.'],
]

const HELP =
  'I didn’t understand that. Try “Turn on the kitchen lights” or “What’s the temperature in the bedroom?”'

export function replyTo(home: Home, text: string): AssistantReply {
  const said = text.toLowerCase()
  for (const [words, intent, answer] of requests) {
    const match = words.exec(said)
    const content = match && answer(home, said, match)
    if (content) return { content, intent, confidence: 0.82 + (text.length % 17) / 100 }
  }
  return { content: HELP }
}

function runScene(home: Home, said: string): string | null {
  const scene = home.scenes.find(({ sceneName }) => said.includes(sceneName.toLowerCase()))
  if (!scene) return null
  const isDone = home.runScene(scene, 'assistant')
  return isDone ? `${scene.sceneName} is set.` : `${scene.sceneName} could not be set completely.`
}

function switchDevices(home: Home, said: string, match: RegExpExecArray): string | null {
  const on = (match[1] ?? match[2]) === 'on'
  const named = home.devices.find(
    ({ deviceName, values }) =>
      said.includes(deviceName.toLowerCase()) &&
      values.some(({ valueKey }) => valueKey === 'on_off'),
  )
  const room = roomIn(home, said)
  const devices = named ? [named] : devicesIn(home, 'light', room?.id ?? null)
  for (const { id } of devices) home.command(id, 'on_off', on)
  const what = named
    ? `the ${named.deviceName}`
    : `the lights${room ? ` in the ${room.roomName}` : ''}`
  return devices.length > 0 ? `I’ve turned ${on ? 'on' : 'off'} ${what}.` : null
}

function moveCovers(home: Home, said: string, match: RegExpExecArray): string | null {
  const close = ['close', 'lower'].includes(match[1]!)
  const room = roomIn(home, said)
  const covers = devicesIn(home, 'cover', room?.id ?? null)
  if (!room || covers.length === 0) return null
  for (const { id } of covers) home.command(id, close ? 'move_down' : 'move_up', true)
  return `The blinds in the ${room.roomName} are ${close ? 'closing' : 'opening'}.`
}

function tellTemperature(home: Home, said: string): string | null {
  const outside = /outside|outdoors/.test(said)
  const room = roomIn(home, said) ?? home.rooms[0]!
  const reading = home.devices
    .filter(({ id, roomId }) => (outside ? id === 'weather-station' : roomId === room.id))
    .flatMap(({ values }) => values)
    .find(({ valueKey }) => /^(current_)?temperature$/.test(valueKey))
  if (typeof reading?.currentValue !== 'number') return null
  const where = outside ? 'outside' : `in the ${room.roomName}`
  return `It’s ${reading.currentValue.toFixed(1)} °C ${where}.`
}

function tellCameras(home: Home): string {
  const names = home.cameras.filter(({ hidden }) => !hidden).map(({ cameraName }) => cameraName)
  return `You’ll find them on the Cameras page: ${names.join(', ')}.`
}

const roomIn = (home: Home, said: string) =>
  home.rooms.find(({ roomName }) => said.includes(roomName.toLowerCase()))

const devicesIn = (home: Home, control: string, roomId: string | null | undefined): SentDevice[] =>
  home.devices.filter(
    (device) => device.deviceControl === control && (!roomId || device.roomId === roomId),
  )
