/*
 * Checks which links and addresses yield tokens, and that a music account can't be connected
 * without a stored integration.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { connectMusicAccount, isMusicCallback, receiveTokens, tokensOfLink } from './oauthCallback'

beforeEach(() => {
  vi.spyOn(console, 'log').mockReturnValue()
  vi.spyOn(console, 'error').mockReturnValue()
})

test('the desktop app’s link must contain both tokens, and they are never logged', () => {
  expect(tokensOfLink('hub://auth?token=a&refreshToken=b')).toMatchObject({
    accessToken: 'a',
    refreshToken: 'b',
  })
  expect(tokensOfLink('hub://auth?accessToken=secret')).toBeNull()
  expect(tokensOfLink('secret')).toBeNull()
  // Both rejected links contain `secret`: one lacks the refresh token, the other isn't a valid URL
  // at all.
  expect(JSON.stringify(vi.mocked(console.error).mock.calls)).not.toContain('secret')
})

test('one token alone in the address doesn’t sign in', async () => {
  // No desktop bridge is set up here. With one, the call would wait for a link instead of
  // returning.
  expect(await receiveTokens(new URLSearchParams('accessToken=a'))).toBeNull()
})

test('a music account is connected only in the tab where the user started it', async () => {
  const state = 'xnjl_cqvznvj_jdye'
  expect(isMusicCallback(new URLSearchParams({ state, code: 'c' }))).toBe(true)
  expect(isMusicCallback(new URLSearchParams({ state: 'other', code: 'c' }))).toBe(false)
  // Nothing has called `expectMusicAccount`, so no integration id is stored and the call fails
  // before it opens a hub.
  await expect(connectMusicAccount('c')).rejects.toThrow('No integration ID in session.')
})
