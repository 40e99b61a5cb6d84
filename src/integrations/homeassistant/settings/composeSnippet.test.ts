/*
 * Follows a configuration through the form to the URL and the Compose text, once for a container
 * and once with nothing stored.
 */
import { expect, test } from 'vitest'
import { haConnectionFromConfig, withActualUrl } from '../homeAssistant'
import { composeSnippet } from './composeSnippet'

test('the URL and the Docker Compose file use the port of the form', () => {
  const form = haConnectionFromConfig({ installType: 'docker', dockerPort: 8200 })
  expect(withActualUrl(form).url).toBe('http://homeassistant:8200')
  // The indexes below count from 0, so a line added to the top of the snippet shifts them.
  const lines = composeSnippet(form.dockerPort).split('\n')
  expect(lines[3]).toBe('    container_name: homeassistant')
  // Compose falls back to 8200 if `HA_PORT` is unset or empty.
  expect(lines[9]).toBe('      - "${HA_PORT:-8200}:8123"')
})

test('without a stored configuration, the form is for a URL whose certificate is verified', () => {
  expect(withActualUrl(haConnectionFromConfig({}))).toEqual({
    installType: 'network',
    url: '',
    accessToken: '',
    verifySsl: true,
    dockerPort: 8123,
  })
})
