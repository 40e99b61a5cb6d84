import { test } from './test'

test('a light is switched in its dialog', async ({ user }) => {
  await user.signIn()
  await user.open('/devices?deviceId=floor-lamp')
  await user.press('Switch on')
  await user.sees('Switch off')
})

test('a device that is dragged to another place opens nothing', async ({ user }) => {
  await user.signIn()
  await user.open('/settings/devices')
  await user.drag('Floor Lamp', 'Curtains')
  // A dialog would cover it.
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

test('the door rings, and is answered', async ({ user, hub, engine }) => {
  await user.signIn()
  hub.hub.inside.emit('doorbell', 'front-door-camera')
  await user.sees('Front Door')
  // Debian's WebKit can't make calls.
  if (engine === 'webkit') return
  await user.press('Answer')
  await user.sees('LIVE')
})
