// @vitest-environment node
import { afterEach, expect, it, vi } from 'vitest'
import { useAuthStore } from '@/core/useAuthStore'
import { question } from '@/ui/confirmDialog'
import { hub, runHub, signIn } from '../../../tests/storeHub'
import { deleteRecords, recordKinds, refusalText } from './records'
import { useFactoryReset } from './useFactoryReset'

runHub()
afterEach(() => void vi.useRealTimers())

async function answer(text: string, yes = true) {
  await vi.waitFor(() => expect(question.value?.title).toContain(text))
  question.value!.answer(yes)
}

it('resets only in the name of whoever confirmed it', async () => {
  const { reset, begin } = useFactoryReset()
  await signIn()
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] })
  const asked = begin('DELETE')
  await answer('FINAL WARNING')
  await asked
  expect(reset.countdown).toBe(30)
  vi.advanceTimersByTime(29_000)
  expect(reset.countdown).toBe(1)

  useAuthStore().logout()
  await signIn()
  vi.advanceTimersByTime(60_000)
  expect(reset).toEqual({ countdown: 0, resetting: false })

  // Signed out while the question was on the screen: its answer counts for nobody else.
  const late = begin('DELETE')
  await vi.waitFor(() => expect(question.value).toBeDefined())
  useAuthStore().logout()
  await signIn()
  await answer('FINAL WARNING')
  await late
  expect(reset.countdown).toBe(0)
  expect(hub.journal.of('POST /system/reset/factory')).toEqual([])
})

it('names what the hub would not delete', async () => {
  await signIn()
  const scenes = recordKinds.find(({ kind }) => kind === 'scenes')!
  const kept = hub.home.scenes.slice(0, 2)
  for (const { id } of kept)
    hub.faults.fail(`DELETE /scenes/${id}`, 409, { error: 'It is running' })
  const refused = await deleteRecords(scenes)
  expect(refusalText(refused)).toBe(`It is running: ${kept[0]!.sceneName}, ${kept[1]!.sceneName}`)
  expect(hub.home.scenes).toEqual(kept)
})
