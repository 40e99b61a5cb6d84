/*
 * Checks filtering and selecting through the values that the composable returns, using two lights
 * and one switch. The steps within a test build on each other, since the filter and the selection
 * carry over from one to the next.
 */
import { expect, test } from 'vitest'
import { useEntitySelection } from './useEntitySelection'

const entity = (entityId: string, friendlyName?: string) => ({
  entityId,
  domain: entityId.split('.')[0]!,
  friendlyName,
})

function choiceOfHome() {
  const selection = useEntitySelection()
  selection.entities.value = [
    entity('switch.kitchen', 'Kitchen Fan'),
    entity('light.hall', 'Hall'),
    entity('light.kitchen'),
  ]
  // Reads the computed list anew on each call, so it reflects the filters set just before.
  const shown = () => selection.visibleEntities.value.map(({ entityId }) => entityId)
  return { ...selection, shown }
}

test('the filter and the search apply to the list, but not to the counts', () => {
  const { domain, search, domains, shown } = choiceOfHome()
  domain.value = 'light'
  search.value = 'KITCHEN'
  expect(shown()).toEqual(['light.kitchen'])
  expect(domains.value.map(({ label }) => label)).toEqual(['All (3)', 'light (2)', 'switch (1)'])
  domain.value = 'all'
  search.value = ' fan'
  expect(shown()).toEqual(['switch.kitchen'])
  // Spaces alone count as no search, so with the domain back at "all" the three entities return.
  search.value = '  '
  expect(shown()).toHaveLength(3)
})

test('entities that a filter hides stay selected', () => {
  const { domain, selectedIds, isAllSelected, isSomeSelected, toggle, toggleAll } = choiceOfHome()
  toggle('light.hall')
  expect(isSomeSelected.value).toBe(true)
  domain.value = 'switch'
  // The selected light is out of sight now, and the flag looks at visible entities, so it turns
  // false although the set still holds the light.
  expect(isSomeSelected.value).toBe(false)
  toggleAll()
  expect([...selectedIds]).toEqual(['light.hall', 'switch.kitchen'])
  expect(isAllSelected.value).toBe(true)
  // The visible switch is selected, so this second call removes it. The light stays, because
  // hidden entities aren't touched.
  toggleAll()
  expect([...selectedIds]).toEqual(['light.hall'])
})
