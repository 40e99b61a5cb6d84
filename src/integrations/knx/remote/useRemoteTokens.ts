/*
 * Requests remote access tokens from the hub and keeps them in memory in two lists: the tokens
 * themselves, and a short history with just their time and scope. `generate` adds to both lists. A
 * clock that ticks once a second drives the computed views, so ages, remaining times and the
 * expired mark change without another request.
 */
import { useNow } from '@vueuse/core'
import { computed, ref } from 'vue'
import { apiPath } from '@/core/apiPath'
import { apiSend } from '@/core/transport'
import { isRecord } from '@/core/parseRecords'
import { ageLabel } from '../../frame/ageLabel'

const VALID_MS = 15 * 60_000
const PREVIEW_LENGTH = 20
const MAX_RECENT = 5

interface RemoteToken {
  fullToken: string
  generatedAt: number
  expiresAt: number
  scope: string
}

/** Returns "14m", "45s" or "Expired". */
export function remainingLabel(seconds: number): string {
  if (seconds <= 0) return 'Expired'
  if (seconds < 60) return `${seconds}s`
  // Partial minutes and hours are cut off: 899 gives "14m" and 5400 gives "1h".
  return seconds < 3600 ? `${Math.floor(seconds / 60)}m` : `${Math.floor(seconds / 3600)}h`
}

/**
 * Creates tokens for remote access, and lists them. The list isn't stored, so it is empty again
 * after the user has left the integration's tab "Remote Access".
 */
export function useRemoteTokens(integrationId: string) {
  const now = useNow({ interval: 1000 })
  const activeTokens = ref<RemoteToken[]>([])
  const pastTokens = ref<Pick<RemoteToken, 'generatedAt' | 'scope'>[]>([])

  async function generate(scope: string) {
    const path = apiPath`/integrations/${integrationId}/remote-access/token`
    const answer = await apiSend('POST', path, { scope })
    const { token, expiresAt } = isRecord(answer) ? answer : {}
    // Throws before either list is touched, so a failed request leaves no row behind.
    if (typeof token !== 'string' || !token) throw new Error('Failed to generate token')
    const generatedAt = Date.now()
    const expires = new Date(expiresAt as string | number).getTime()
    activeTokens.value.unshift({ fullToken: token, generatedAt, expiresAt: expires, scope })
    pastTokens.value = [{ generatedAt, scope }, ...pastTokens.value].slice(0, MAX_RECENT)
  }

  return {
    generate,
    tokens: computed(() =>
      activeTokens.value.map((token) => {
        // A date that can't be parsed gives NaN here, which `|| 0` turns into 0, so such a token
        // is shown as "Expired".
        const expiresIn = Math.floor((token.expiresAt - +now.value) / 1000) || 0
        return {
          ...token,
          expiresIn,
          tokenPreview: `${token.fullToken.slice(0, PREVIEW_LENGTH)}...`,
          age: ageLabel(token.generatedAt, +now.value),
          remaining: remainingLabel(expiresIn),
        }
      }),
    ),
    recent: computed(() =>
      pastTokens.value.map(({ generatedAt, scope }) => ({
        key: generatedAt,
        text: `${ageLabel(generatedAt, +now.value)} - ${scope}`,
        isExpired: +now.value - generatedAt > VALID_MS,
      })),
    ),
    // Sends no request, and the token's row in `recent` stays.
    forget(fullToken: string) {
      activeTokens.value = activeTokens.value.filter((token) => token.fullToken !== fullToken)
    },
  }
}
