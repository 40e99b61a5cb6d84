/*
 * Checks that saving a form doesn't undo what somebody else saved while it was open. The table
 * `cases` describes one kind of record per entry, and the loop at the end turns each entry into a
 * test. It opens the same dialog in two browser contexts, makes a different change in each, and
 * only then saves them one after the other, so the second form was filled from the old record.
 * Small factories such as `press`, `fill` and `named` return functions, because the page and the
 * hub exist only while a test runs.
 */
import type { Locator, Page } from '@playwright/test'
import type { RunningHub } from '../hub/server'
import { configureWidget } from './configureWidget'
import { expect, signIn, test } from './hub'

/** The same dialog in two browsers, where two users each change another field of one record. */
interface Case {
  /**
   * Becomes part of the test's title, so it has to fit after "if two users change" and be
   * different for each case.
   */
  what: string
  page: string
  /**
   * Has to end with the wanted dialog as the last one on the page, since the loop takes that one.
   * Other dialogs may stay open beneath it.
   */
  open: (page: Page) => Promise<void>
  /**
   * The exact name of the button. "Save" doesn't match "Save Changes".
   */
  save: string
  /**
   * Entered and saved first. It has to touch another field than `mine`, or one change would
   * rightly replace the other.
   */
  theirs: (dialog: Locator) => Promise<void>
  /**
   * Entered before `theirs` is saved, but saved after it. This is the save that could bring back
   * old values.
   */
  mine: (dialog: Locator) => Promise<void>
  /**
   * Called once, after both saves. It reads either the hub's data or, through `sent`, the last
   * PUT, which belongs to the second user. In that case the second request itself has to contain
   * the first user's change.
   */
  record: (hub: RunningHub) => unknown
  /**
   * An object may list just some of the fields, and others are ignored. An array has to match in
   * length and order, so an entry too many fails the test.
   */
  kept: unknown[] | Record<string, unknown>
}

/**
 * Takes the first match, as a page may have several buttons named Edit. Because the name is exact,
 * `press('Edit')` passes over "Edit House".
 */
const press = (name: string) => (page: Page) =>
  page.getByRole('button', { name, exact: true }).first().click()
const fill = (label: string, text: string) => (dialog: Locator) =>
  dialog.getByLabel(label).fill(text)
/**
 * The option is looked up on the whole page, because the open list needn't be inside the dialog's
 * element.
 */
const choose = (label: string, option: string) => async (dialog: Locator) => {
  await dialog.getByRole('combobox', { name: label }).click()
  await dialog.page().getByRole('option', { name: option, exact: true }).click()
}
/**
 * Takes a function instead of a list, because the table is built before any hub has started. If no
 * item has the ID, the result is `undefined` and the comparison fails.
 */
const named =
  <T extends { id: string }>(list: (hub: RunningHub) => T[], id: string) =>
  (hub: RunningHub) =>
    list(hub).find((item) => item.id === id)
/** Returns the body of the last PUT request, for records that tests can't read from `hub.home`. */
const sent = (path: string) => (hub: RunningHub) =>
  hub.journal.entries.findLast((entry) => entry.method === 'PUT' && entry.path.includes(path))?.body

/**
 * To cover another form, add an entry here. Names, IDs and addresses have to exist in the hub's
 * data, and `kept` should contain both changes, plus fields that neither user touched if they are
 * at risk.
 */
const cases: Case[] = [
  {
    what: 'a room',
    page: '/rooms/studio',
    open: press('Edit Room'),
    save: 'Update',
    theirs: fill('Room Name', 'Atelier'),
    mine: fill('Floor Number', '7'),
    record: named((hub) => hub.home.rooms, 'studio'),
    kept: { roomName: 'Atelier', floorNumber: 7 },
  },
  {
    what: 'an area',
    page: '/settings/devices',
    open: press('Edit Area Pool'),
    save: 'Save Changes',
    theirs: fill('Area Name', 'Basin'),
    mine: choose('Parent Area', 'None (Root Level)'),
    record: named((hub) => hub.home.areas, 'pool-area'),
    kept: { areaName: 'Basin', parentAreaId: null },
  },
  {
    what: 'a scene',
    page: '/settings/scenes',
    open: press('Edit scene Cooking'),
    save: 'Save Changes',
    theirs: fill('Scene Name', 'Feast'),
    mine: fill('Icon', 'skillet'),
    record: named((hub) => hub.home.scenes, 'cooking'),
    kept: { sceneName: 'Feast', icon: 'skillet', roomId: 'kitchen' },
  },
  {
    what: 'the values of a scene',
    page: '/settings/scenes',
    // The scene's values are on a tab of their own, with a save button of their own, so the tab
    // has to be open before either change.
    async open(page) {
      await press('Edit scene Cooking')(page)
      await page.getByRole('tab', { name: 'Actions' }).click()
    },
    save: 'Save Values',
    // Clears the checkbox, which takes the lights out of the scene. `kept` has no entry for them,
    // and as an array it would fail if the second save brought them back.
    theirs: (dialog) =>
      dialog
        .getByRole('listitem', { name: 'Worktop Lights, On/Off' })
        .getByRole('checkbox', { name: 'On/Off' })
        .click(),
    mine: (dialog) =>
      dialog
        .getByRole('listitem', { name: 'Ceiling Light, Brightness' })
        .getByRole('textbox')
        .fill('35'),
    // Reduces the actions to pairs of value and target, which keeps `kept` short. Order and number
    // still count.
    record: (hub) =>
      hub.home.sceneActions
        .get('cooking')!
        .map(({ config }) => [config.valueId, config.targetValue]),
    kept: [
      ['kitchen-ceiling.on_off', true],
      ['kitchen-ceiling.brightness', 35],
      ['cooker-hood.fan_speed', 1],
    ],
  },
  {
    what: 'a routine',
    page: '/settings/routines',
    open: press('Edit'),
    save: 'Update Routine',
    theirs: fill('Routine Name', 'Dusk'),
    mine: fill('Description', 'Every evening'),
    record: sent('/routines/'),
    kept: { routineName: 'Dusk', description: 'Every evening' },
  },
  {
    what: 'a device',
    page: '/devices?deviceId=living-blinds',
    // The heading shows that the dialog's content is there, so the changes aren't made too early.
    async open(page) {
      await press('Device Settings')(page)
      await expect(page.getByRole('heading', { name: 'Device Values' })).toBeVisible()
    },
    save: 'Save Changes',
    theirs: choose('Room', 'Studio'),
    mine: fill('Speech Full Name', 'The blinds'),
    record: named((hub) => hub.home.devices, 'living-blinds'),
    kept: { roomId: 'studio', speechFullName: 'The blinds', deviceName: 'Living Room Blinds' },
  },
  {
    what: 'an automation of a device',
    page: '/devices?deviceId=hall-light',
    // Opens a second dialog on top of the first. Saving closes only the upper one, so the loop
    // sees the number go from two to one.
    async open(page) {
      await press('Device Settings')(page)
      await press('Edit')(page)
    },
    save: 'Save Changes',
    theirs: fill('Automation Name', 'Their name'),
    // A click reverses the switch. As `kept` expects `false`, the automation has to be enabled at
    // first.
    mine: (dialog) => dialog.getByRole('switch', { name: 'Enable automation' }).click(),
    // Finds the automation by its device and takes the first match, so this device's automation
    // has to come first if there are several.
    record: (hub) => hub.home.automations.find(({ deviceId }) => deviceId === 'hall-light'),
    kept: { name: 'Their name', enabled: false },
  },
  {
    what: 'a dashboard',
    page: '/dashboards/home',
    open: async (page) => {
      await page.getByRole('button', { name: 'Dashboard actions' }).click()
      await page.getByRole('menuitem', { name: 'Edit dashboard' }).click()
    },
    save: 'Save',
    theirs: fill('Dashboard Name', 'Ours'),
    mine: choose('Camera Background', 'Garden'),
    // Relies on the dashboard with the address `/dashboards/home` being the first in the list.
    // `kept` also includes the grid, which this dialog has to leave as it was.
    record: (hub) => hub.home.dashboards[0],
    kept: {
      name: 'Ours',
      cameraBackgroundId: 'garden-camera',
      layoutConfig: { columns: 6, rows: 4, gap: 12 },
    },
  },
  {
    what: 'the grid of a dashboard',
    page: '/dashboards/home',
    open: async (page) => {
      await page.getByRole('button', { name: 'Dashboard actions' }).click()
      await page.getByRole('menuitem', { name: 'Grid settings' }).click()
    },
    save: 'Save',
    theirs: fill('Number of Rows', '9'),
    mine: fill('Gap (px)', '8'),
    // The fields are filled with text, but `kept` expects numbers. The comparison is strict, so
    // saving "9" instead of 9 would fail.
    record: (hub) => hub.home.dashboards[0]!.layoutConfig,
    kept: { rows: 9, gap: 8 },
  },
  {
    what: 'a card of a dashboard',
    page: '/dashboards/garden',
    open: configureWidget('garden-1'),
    save: 'Save',
    // The widget has no stored settings yet, so the form begins with the defaults.
    theirs: (dialog) => dialog.getByRole('checkbox', { name: 'Show forecast' }).click(),
    mine: fill('Title (optional)', 'Outside'),
    // Searches the widgets of all dashboards by ID. `compactMode` is in `kept` although nobody
    // changes it, which checks that the default is stored along with the changes.
    record: (hub) =>
      hub.home.dashboards.flatMap(({ widgets }) => widgets).find(({ id }) => id === 'garden-1')
        ?.widgetConfig,
    kept: { showForecast: false, title: 'Outside', compactMode: true },
  },
  {
    what: 'an alarm',
    page: '/alarms',
    open: press('Edit'),
    save: 'Save Alarm',
    theirs: fill('Label', 'Up!'),
    mine: fill('Time', '07:10'),
    record: sent('/alarms/'),
    kept: { label: 'Up!', time: '07:10', snoozeDuration: 10 },
  },
  {
    what: 'a reminder',
    page: '/reminders',
    open: press('Edit'),
    save: 'Save',
    theirs: fill('Notes', 'Once is enough'),
    mine: choose('Repeat', 'Daily'),
    record: sent('/reminders/'),
    kept: { description: 'Once is enough', recurrence: 'FREQ=DAILY' },
  },
  {
    what: 'a calendar',
    page: '/calendar',
    open: press('Edit'),
    save: 'Save',
    theirs: fill('Name', 'Mum'),
    // The colour buttons have the colour's code as their name, and the same code is saved.
    mine: (dialog) => dialog.getByRole('button', { name: '#7B1FA2' }).click(),
    record: sent('/calendars/'),
    kept: { name: 'Mum', color: '#7B1FA2' },
  },
  {
    what: 'a calendar event',
    page: '/calendar',
    // The button's name may contain more than the title, so the event is found by its text. `kept`
    // compares only the date within `startAt`, so the time of day doesn't matter.
    open: (page) => page.getByRole('button').filter({ hasText: 'Dentist, Jonas' }).first().click(),
    save: 'Save Changes',
    theirs: fill('Start date', '2031-05-06'),
    mine: fill('Location', 'Dr. Kos'),
    record: sent('/calendar/'),
    kept: { location: 'Dr. Kos', startAt: expect.stringContaining('2031-05-06') },
  },
  {
    what: 'a security zone',
    page: '/settings/security',
    open: press('Edit House'),
    save: 'Save',
    theirs: fill('Exit Delay (s)', '75'),
    mine: fill('Zone Name', 'Home'),
    record: named((hub) => hub.home.securityZones, 'house'),
    kept: { exitDelaySeconds: 75, zoneName: 'Home' },
  },
  {
    what: 'the schedule of a security zone',
    page: '/settings/security',
    open: press('Edit House'),
    save: 'Save',
    // There has to be exactly one schedule at first, since the click fails if several buttons
    // match.
    theirs: (dialog) => dialog.getByRole('button', { name: 'Delete schedule' }).click(),
    // Both users change the same list here. The second form still shows the deleted schedule
    // beside the new one, so saving its list as it stands would store two entries. `kept` allows
    // only the added one.
    mine: (dialog) => dialog.getByRole('button', { name: '+ Add' }).click(),
    record: (hub) => hub.home.securityZones.find(({ id }) => id === 'house')!.autoArmSchedule,
    kept: [{ cron: '0 23 * * *', mode: 'ARMED_AWAY' }],
  },
  {
    what: 'an irrigation zone',
    page: '/settings/irrigation',
    open: press('Edit Front Lawn'),
    save: 'Save',
    // The mode is saved as soon as the dialog is, as `MANUAL`, while the button is named Manual.
    theirs: (dialog) => dialog.getByRole('button', { name: 'Manual' }).click(),
    mine: fill('Zone Name', 'Lawn'),
    record: sent('/irrigation/zones/'),
    kept: { mode: 'MANUAL', zoneName: 'Lawn' },
  },
  {
    what: 'an irrigation schedule',
    page: '/settings/irrigation',
    // The schedules appear only with the zone's details. The exact name Edit then belongs to a
    // schedule, because the zone's own button is called "Edit Front Lawn".
    async open(page) {
      await press('Show details of Front Lawn')(page)
      await press('Edit')(page)
    },
    save: 'Save',
    theirs: fill('Cron Expression', '0 4 * * *'),
    mine: fill('Schedule Name', 'Dawn'),
    record: sent('/irrigation/schedules/'),
    kept: { cronExpression: '0 4 * * *', scheduleName: 'Dawn' },
  },
  {
    what: 'an energy source',
    page: '/settings/energy',
    // Takes the first source, whatever its name is. The result is therefore read from the last
    // request and not looked up by an ID.
    async open(page) {
      await page.getByRole('tab', { name: 'Sources' }).click()
      await page
        .getByRole('button', { name: /^Edit / })
        .first()
        .click()
    },
    save: 'Save',
    theirs: fill('Name', 'Sun'),
    // Works only while the dialog has a single checkbox, because a click on several matches fails.
    mine: (dialog) => dialog.getByRole('checkbox').click(),
    record: sent('/energy/sources/'),
    kept: { name: 'Sun', enabled: false },
  },
  {
    what: 'an album',
    page: '/gallery',
    async open(page) {
      await page.getByRole('tab', { name: 'Albums' }).click()
      await page.getByRole('button', { name: /^Birthdays/ }).click()
      await press('Edit')(page)
    },
    save: 'Save',
    theirs: fill('Name', 'Cakes'),
    mine: fill('Description', 'With candles'),
    record: sent('/gallery/albums/'),
    kept: { name: 'Cakes', description: 'With candles' },
  },
]

// Runs while the file is loaded, so each case becomes a test of its own with its own title, and
// one failure doesn't stop the others.
for (const { what, page: path, open, save, theirs, mine, record, kept } of cases) {
  test(`if two users change ${what} at the same time, both changes are kept`, async ({
    browser,
    hub,
  }) => {
    const dialogs: Locator[] = []
    // Both dialogs have to be open and changed before the first save. With a save inside this
    // loop, the second form would load the new record and the test would prove nothing.
    for (const change of [theirs, mine]) {
      // A page from `browser.newPage` has its own context, so the two sign-ins share no cookies or
      // storage. The base address is that of this test's hub, so the relative paths in the table
      // work.
      const page = await browser.newPage({ baseURL: hub.url })
      await signIn(page, hub)
      await page.goto(path)
      await open(page)
      // If dialogs lie on top of each other, the last one is the one that `open` brought up.
      const dialog = page.getByRole('dialog').last()
      await change(dialog)
      dialogs.push(dialog)
    }
    for (const dialog of dialogs) {
      // Selects by attribute instead of by role, because a dialog that lies beneath another may be
      // hidden from assistive technology, and `getByRole` would leave it out.
      const layers = dialog.page().locator('[role=dialog]')
      const count = await layers.count()
      await dialog.getByRole('button', { name: save, exact: true }).click()
      // One dialog fewer means that the save is finished, and the next one must not begin earlier.
      // `dialog` itself can't be checked for being hidden: it means the last dialog, so it would
      // then point to the one beneath.
      await expect(layers).toHaveCount(count - 1)
    }
    expect(record(hub)).toMatchObject(kept)
    // These pages were opened by hand, so the test closes them itself. That also closes the
    // context that belongs to each of them.
    for (const dialog of dialogs) await dialog.page().close()
  })
}
