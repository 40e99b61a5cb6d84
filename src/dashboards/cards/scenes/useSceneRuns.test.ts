// @vitest-environment node
import { effectScope } from 'vue'
import { expect, test } from 'vitest'
import { useToastStore } from '@/shell/useToastStore'
import { hub, runHub, signIn } from '../../../../tests/storeHub'
import { useSceneRuns } from './useSceneRuns'

runHub()

test('a scene that was refused is told, and can be run again at once', async () => {
  await signIn()
  const scope = effectScope()
  const { running, run } = scope.run(useSceneRuns)!
  hub.faults.fail('POST /scenes/good-night/execute', 403, { error: 'Not allowed' })
  await run('good-night')
  expect(useToastStore().toasts.at(-1)?.message).toBe('The scene was not run: Not allowed')
  expect(running.size).toBe(0)
  scope.stop()
})
