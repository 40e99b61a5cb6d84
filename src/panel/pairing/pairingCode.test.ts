import { expect, test } from 'vitest'
import { readPairingCode } from './pairingCode'

const code = (hub: unknown, token: unknown = 't1') => JSON.stringify({ hub, token })

test.each([
  ['http://192.168.1.40:8080', { ip: '192.168.1.40', port: 8080 }],
  ['http://hub.local/', { ip: 'hub.local', port: 16161 }],
  ['http://hub.local:80', { ip: 'hub.local', port: 16161 }],
  ['https://[fe80::1]', { ip: '[fe80::1]', port: 16161 }],
])('a code with the address %s is for that hub', (hub, expected) => {
  expect(readPairingCode(code(hub))).toEqual({ token: 't1', hub: expected })
})

test.each([
  'a-bare-token',
  '123456',
  'null',
  '"text"',
  code('http://hub.local/api'),
  code('http://hub.local?x=1'),
  code('http://anna:secret@hub.local'),
  code('ftp://hub.local'),
  code('hub.local'),
  code(undefined),
  code('http://hub.local', 5),
  code('http://hub.local', ''),
])('%s isn’t a code with an address, so all of it is the token', (text) => {
  expect(readPairingCode(text)).toEqual({ token: text })
})
