// @vitest-environment node
import { effectScope } from 'vue'
import { expect, test } from 'vitest'
import { useToastStore } from '@/shell/useToastStore'
import { hub, runHub, signIn } from '../../../../tests/storeHub'
import { useSceneRuns } from './useSceneRuns'

runHub()

test.each([
  [403, { error: 'Not allowed' }, 'Not allowed'],
  [200, { success: false, error: 'The lamp is gone' }, 'The lamp is gone'],
  [200, { success: false }, 'Not every action of the scene succeeded'],
])('a scene that fails with %d %j is told, and can be run again', async (status, body, reason) => {
  await signIn()
  const scope = effectScope()
  const { running, run } = scope.run(useSceneRuns)!
  hub.faults.fail('POST /scenes/good-night/execute', status, body)
  await run('good-night')
  expect(useToastStore().toasts.at(-1)?.message).toBe(`The scene was not run: ${reason}`)
  expect(running.size).toBe(0)
  scope.stop()
})
