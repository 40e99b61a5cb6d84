/*
 * Runs the entity filter and selection on a home of three entities, with no component around them.
 * Each test builds its own state, changes the refs and reads the computed results straight away.
 */
import { expect, test } from 'vitest'
import { useEntityChoice } from './useEntityChoice'

const entity = (entityId: string, friendlyName?: string) => ({
  entityId,
  domain: entityId.split('.')[0]!,
  friendlyName,
})

/**
 * Builds fresh state for each test, so no selection carries over. The third entity has no friendly
 * name, so a search can find it by its ID alone.
 */
function choiceOfHome() {
  const choice = useEntityChoice()
  choice.entities.value = [
    entity('switch.kitchen', 'Kitchen Fan'),
    entity('light.hall', 'Hall'),
    entity('light.kitchen'),
  ]
  const shown = () => choice.visible.value.map(({ entityId }) => entityId)
  return { ...choice, shown }
}

test('the filter and the search apply to the list, but not to the counts', () => {
  const { domain, search, domains, shown } = choiceOfHome()
  domain.value = 'light'
  search.value = 'KITCHEN'
  expect(shown()).toEqual(['light.kitchen'])
  expect(domains.value.map(({ label }) => label)).toEqual(['All (3)', 'light (2)', 'switch (1)'])
  domain.value = 'all'
  // The leading space counts: " fan" is found in "kitchen fan" because of the space between the
  // words.
  search.value = ' fan'
  expect(shown()).toEqual(['switch.kitchen'])
  search.value = '  '
  expect(shown()).toHaveLength(3)
})

test('entities that a filter hides stay selected', () => {
  const { domain, chosen, isAllChosen, isSomeChosen, toggle, toggleAll } = choiceOfHome()
  toggle('light.hall')
  expect(isSomeChosen.value).toBe(true)
  domain.value = 'switch'
  expect(isSomeChosen.value).toBe(false)
  // Just the switch is in sight and it isn't selected yet, so this adds it and leaves the hidden
  // light alone.
  toggleAll()
  expect([...chosen]).toEqual(['light.hall', 'switch.kitchen'])
  expect(isAllChosen.value).toBe(true)
  toggleAll()
  expect([...chosen]).toEqual(['light.hall'])
})
