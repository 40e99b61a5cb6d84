// @vitest-environment node
import { expect, test } from 'vitest'
import { hub, runHub, signIn } from '../../../../tests/storeHub'
import {
  deletePreset,
  readPresets,
  createPresetSaver,
  recallPreset,
  presetErrorText,
} from './presets'

runHub()

const CAMERA = 'front-door-camera'
/**
 * Resolves to the text that a user would see, or to undefined if saving worked. By default each
 * call gets a new saver, so no position left over from an earlier failure is deleted first.
 */
const whyNot = (name: string, add = createPresetSaver(CAMERA)) =>
  add(name).catch((error) => presetErrorText(error, name))

test('a preset can be saved, opened and deleted', async () => {
  await signIn()
  await createPresetSaver(CAMERA)('Bench')
  // The saver returns nothing, so the token needed to open and delete the preset has to come from
  // the list, where the new preset is last.
  const bench = (await readPresets(CAMERA)).at(-1)!
  expect(bench).toMatchObject({ presetName: 'Bench', isHome: false })
  await recallPreset(CAMERA, bench)
  await deletePreset(CAMERA, bench)
  expect((await readPresets(CAMERA)).map(({ presetName }) => presetName)).not.toContain('Bench')
})

test("a preset that can't be saved shows the reason", async () => {
  await signIn()
  expect(await whyNot('Street')).toBe(
    'Preset "Street" already exists on this camera. Please use a different name.',
  )
  // This is the first of the saver's two requests, the one in which the camera stores its
  // position.
  const save = `POST /cameras/${CAMERA}/ptz/presets/save`
  hub.faults.fail(save, 500, { error: 'Failure', details: 'All places are taken' })
  expect(await whyNot('Bench')).toBe('All places are taken')
  // Empty details are skipped, and the text comes from `error` instead.
  hub.faults.fail(save, 500, { error: 'Failure', details: '' })
  expect(await whyNot('Bench')).toBe('Failure')
  hub.faults.fail(save, 200, {})
  expect(await whyNot('Bench')).toBe("The camera didn't save this position")
  // None of these failures may go on to the second request, which would store a name without a
  // position.
  expect(hub.journal.of(`POST /cameras/${CAMERA}/ptz/presets`)).toHaveLength(0)
})

test('trying again after a lost response saves the preset only once', async () => {
  await signIn()
  const add = createPresetSaver(CAMERA)
  const names = async () => (await readPresets(CAMERA)).map(({ presetName }) => presetName)
  const before = await names()
  hub.faults.lose(`POST /cameras/${CAMERA}/ptz/presets`)
  // The camera has saved, but the answer to the naming request is lost. The token stays inside
  // `add`, so the retry must use the same function: it deletes that position before it saves
  // again.
  expect(await whyNot('Gate', add)).toContain('504')
  await add('Gate')
  expect(await names()).toEqual([...before, 'Gate'])
})
