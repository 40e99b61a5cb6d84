// @vitest-environment node
import { effectScope } from 'vue'
import { expect, test } from 'vitest'
import { useToastStore } from '@/shell/useToastStore'
import { hub, runHub, signIn } from '../../../../tests/storeHub'
import { useSceneRuns } from './useSceneRuns'

runHub()

// The reason in the answer comes first, whether the status is 403 or 200. Only an answer without
// one falls back to the error message of the recorded run.
test.each([
  [403, { error: 'Not allowed' }, 'Not allowed'],
  [200, { success: false, error: 'The lamp is gone' }, 'The lamp is gone'],
  [200, { success: false }, 'The blind is disabled'],
])(
  'a scene that fails with %d %j shows the reason in a toast, and can be run again',
  async (status, body, reason) => {
    await signIn()
    // `useSceneRuns` registers a cleanup with `onScopeDispose`, which needs an active scope
    // outside a component.
    const scope = effectScope()
    const { runningIds, run } = scope.run(useSceneRuns)!
    hub.faults.fail('POST /scenes/good-night/execute', status, body)
    hub.home.sceneRuns.get('good-night')![0]!.errorMessage = 'The blind is disabled'
    await run({ id: 'good-night', sceneName: 'Good Night' })
    expect(useToastStore().toasts.at(-1)?.message).toBe(`Scene "Good Night" failed: ${reason}`)
    // A failed scene is released without the delay that follows a successful start.
    expect(runningIds.size).toBe(0)
    scope.stop()
  },
)
