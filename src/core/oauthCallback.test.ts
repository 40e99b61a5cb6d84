import { beforeEach, expect, test, vi } from 'vitest'
import { connectMusicAccount, isMusicCallback, receivedTokens, tokensOfLink } from './oauthCallback'

beforeEach(() => {
  vi.spyOn(console, 'log').mockReturnValue()
  vi.spyOn(console, 'error').mockReturnValue()
})

test('tokens come from a link of the desktop shell, whole or not at all, and never into the log', () => {
  expect(tokensOfLink('hub://auth?token=a&refreshToken=b')).toMatchObject({
    accessToken: 'a',
    refreshToken: 'b',
  })
  expect(tokensOfLink('hub://auth?accessToken=secret')).toBeNull()
  expect(tokensOfLink('secret')).toBeNull()
  expect(JSON.stringify(vi.mocked(console.error).mock.calls)).not.toContain('secret')
})

test('half a sign-in in the address is none', async () => {
  expect(await receivedTokens(new URLSearchParams('accessToken=a'))).toBeNull()
})

test('a music account is only connected where somebody began to', async () => {
  const state = 'xnjl_cqvznvj_jdye'
  expect(isMusicCallback(new URLSearchParams({ state, code: 'c' }))).toBe(true)
  expect(isMusicCallback(new URLSearchParams({ state: 'other', code: 'c' }))).toBe(false)
  await expect(connectMusicAccount('c')).rejects.toThrow('No integration ID in session.')
})
