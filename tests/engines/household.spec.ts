import { expect, test } from './test'

test('a light is switched in its dialog', async ({ user }) => {
  await user.signIn()
  await user.open('/devices?deviceId=floor-lamp')
  await user.press('Switch on')
  await user.sees('Switch off')
})

test('dragging a device to another place doesn’t open its dialog', async ({ user }) => {
  await user.signIn()
  await user.open('/settings/devices')
  await user.drag('Floor Lamp', 'Curtains')
  // An open dialog would cover this button.
  await user.press('Types')
})

test('the house is armed with the PIN', async ({ user }) => {
  await user.signIn()
  await user.open('/security')
  await user.press('Away')
  for (const digit of '246810') await user.press(digit)
  await user.sees('Arming Away…')
})

test('a note is written', async ({ user }) => {
  await user.signIn()
  await user.open('/notes')
  await user.press('New Note')
  await user.fill('Title', 'Paint')
  await user.fill('Content', 'Two litres of white')
  await user.press('Save')
  // The dialog stays open, and its title changes once the hub has the note.
  await user.sees('Edit Note')
  await user.sees('Two litres of white')
})

test('an event is put into the calendar', async ({ user }) => {
  await user.signIn()
  await user.open('/calendar')
  await user.press('New Event')
  await user.fill('Title', 'Cinema')
  await user.press('Create')
  await user.sees('Cinema')
})

test('the doorbell sounds and can be answered', async ({ user, hub, engine }) => {
  await user.signIn()
  await user.browser.evaluate(countTones)
  hub.hub.internalEvents.emit('doorbell', 'front-door-camera')
  await user.sees('Answer')
  // Firefox makes no sound on a machine without a sound device, and Debian's WebKit can't make
  // calls.
  if (engine === 'webkit') {
    const tones = () => user.browser.evaluate(() => Number(document.body.dataset.tones))
    await expect.poll(tones).toBeGreaterThan(0)
  } else {
    await user.press('Answer')
    await user.sees('LIVE')
  }
})

/** Counts the tones that start while the audio context is running, so that they can be heard. */
function countTones() {
  let tones = 0
  const start = OscillatorNode.prototype.start
  OscillatorNode.prototype.start = function (...times) {
    if (this.context.state === 'running') document.body.dataset.tones = String(++tones)
    start.apply(this, times)
  }
}
