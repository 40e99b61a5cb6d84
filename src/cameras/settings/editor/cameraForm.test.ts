import { expect, test, vi } from 'vitest'
import { cameraAddress, isComplete, formOfCamera, formOfNewCamera } from './cameraForm'

const config = vi.hoisted(() => ({ cameraPassword: '' }))
vi.mock('@/core/runtimeConfig', () => ({ getRuntimeConfig: () => config }))

test('the form for a new camera has the defaults of its integration, or else those of the app', () => {
  expect(formOfNewCamera({ config: null })).toMatchObject({
    username: 'admin',
    password: '',
    port: 80,
  })
  config.cameraPassword = 'lens'
  const given = { default_username: 'viewer', default_motion_event_merge_window_seconds: 0 }
  expect(formOfNewCamera({ config: given })).toMatchObject({
    username: 'viewer',
    password: 'lens',
    motion_event_merge_window_seconds: 60,
  })
  expect(formOfNewCamera({ config: { default_password: 'own' } }).password).toBe('own')
})

test.each([
  [{ hostname: '10.0.0.9', name: 'Gate', cameraName: 'Other' }, 'Gate'],
  [{ hostname: '10.0.0.9', name: '', cameraName: 'Other' }, 'Other'],
  [{ hostname: '10.0.0.9' }, '10.0.0.9'],
  [{ hostname: '' }, 'Unknown Camera'],
])('the form for the discovered camera %o has the name "%s"', (found, name) => {
  expect(formOfNewCamera({}, found)).toMatchObject({
    name,
    hostname: found.hostname,
    use_https: false,
  })
})

test('a camera needs a name, a host and a port', () => {
  const form = { ...formOfNewCamera({}), name: ' ', hostname: '10.0.0.9' }
  expect(isComplete(form)).toBe(true)
  expect([0, null].map((port) => isComplete({ ...form, port }))).toEqual([false, false])
  expect(cameraAddress({ ...form, hostname: '', use_https: true, port: 443 })).toBe(
    'https://...:443',
  )
})

test('the form for an existing camera has all its fields except the password', () => {
  const camera = {
    cameraId: 'gate',
    cameraName: 'Gate',
    hostname: '10.0.0.9',
    port: 443,
    useHttps: true,
    password: 'told by an old hub',
    motionRecordingEnabled: true,
  }
  expect(formOfCamera(camera)).toEqual({
    name: 'Gate',
    hostname: '10.0.0.9',
    port: 443,
    use_https: true,
    username: '',
    password: '',
    motion_event_merge_window_seconds: 60,
    motionDetectionEnabled: false,
    motionRecordingEnabled: true,
    secret: false,
  })
})
