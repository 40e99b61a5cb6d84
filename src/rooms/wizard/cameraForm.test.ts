/*
 * Checks the defaults, the completeness check and the address of the camera form against a
 * replaced client configuration.
 */
import { expect, test, vi } from 'vitest'
import { cameraAddress, cameraFormOf, isComplete } from './cameraForm'

/**
 * `vi.mock` runs before the imports, so the object it uses must be hoisted, too.
 */
const config = vi.hoisted(() => ({ cameraPassword: '' }))
vi.mock('@/core/runtimeConfig', () => ({ getRuntimeConfig: () => config }))

test('a new camera begins with the defaults of its integration, else with those of the client', () => {
  expect(cameraFormOf({ config: null })).toMatchObject({ username: 'admin', password: '' })
  // This stays set for the rest of the file, so `own` below has to win over it.
  config.cameraPassword = 'lens'
  const given = { default_username: 'viewer', default_motion_event_merge_window_seconds: 0 }
  expect(cameraFormOf({ config: given })).toMatchObject({
    username: 'viewer',
    password: 'lens',
    motion_event_merge_window_seconds: 60,
  })
  expect(cameraFormOf({ config: { default_password: 'own' } }).password).toBe('own')
})

test('name, host and port make a camera', () => {
  // A single space counts as a name, because nothing is trimmed.
  const form = { ...cameraFormOf({}), name: ' ', hostname: '10.0.0.9' }
  expect(isComplete(form)).toBe(true)
  expect([0, null].map((port) => isComplete({ ...form, port }))).toEqual([false, false])
  expect(cameraAddress({ ...form, hostname: '', use_https: true, port: 443 })).toBe(
    'https://...:443',
  )
})
