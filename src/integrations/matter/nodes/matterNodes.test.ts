/*
 * Checks how raw node records are normalised, that a node action can't run twice, and that the
 * diagnostics text copes with missing details. Only the transport is mocked. The dialogs are the
 * real ones, so the tests read the open one from `question` and answer it to close it before the
 * next test.
 */
import { expect, test, vi } from 'vitest'
import { apiJson, apiSend } from '@/core/transport'
import { question } from '@/ui/confirmDialog'
import { showDiagnostics } from './fabric'
import { readMatterNodes, type MatterNode } from './matterNodes'
import { useNodeActions } from './useNodeActions'

// `apiDelete` isn't part of this mock, so a test that removes a node has to add it first.
vi.mock('@/core/transport', () => ({ apiJson: vi.fn(), apiSend: vi.fn() }))

// The second record also has `nodeLabel: null` after `node_label`. Null fields are dropped before
// the renaming. Otherwise this one would overwrite "Lamp".
test('nodes are read the same from camelCase and snake_case fields', async () => {
  vi.mocked(apiJson)
    .mockResolvedValueOnce([
      {
        nodeId: '68619',
        nodeLabel: 'Lamp',
        metadata: { vendorName: 'Fernhall' },
        endpoints: [
          {
            endpointId: 'e1',
            endpointNumber: 1,
            clusterIds: [6],
            metadata: { deviceTypeId: 256 },
            properties: [{ propertyId: 'p1', clusterId: 6, attributeId: 0, clusterName: 'On/Off' }],
          },
        ],
      },
    ])
    .mockResolvedValueOnce([
      {
        node_id: '68619',
        node_label: 'Lamp',
        nodeLabel: null,
        metadata: { vendor_name: 'Fernhall' },
        endpoints: [
          {
            endpoint_id: 'e1',
            endpoint_number: 1,
            cluster_ids: [6],
            metadata: { device_type_id: 256 },
            properties: [
              { property_id: 'p1', cluster_id: 6, attribute_id: 0, cluster_name: 'On/Off' },
            ],
          },
        ],
      },
    ])
  // The reads are awaited one after the other, so the first gets the camelCase answer and the
  // second the snake_case one.
  const [one, other] = [await readMatterNodes('matter'), await readMatterNodes('matter')]
  expect(one).toEqual(other)
  // Fields end up in camelCase, except for `node_id` and the keys within `metadata`, which end up
  // in snake_case.
  expect(one).toMatchObject([
    {
      node_id: '68619',
      nodeLabel: 'Lamp',
      metadata: { vendor_name: 'Fernhall' },
      endpoints: [{ endpointNumber: 1, metadata: { device_type_id: 256 }, clusterIds: [6] }],
    },
  ])
})

test('missing parts of a node are read as empty', async () => {
  vi.mocked(apiJson).mockResolvedValueOnce([
    null,
    { node_id: 1, endpoints: null },
    { node_id: 2, endpoints: [null, { endpointId: 'e1', clusterIds: [null, 6], clusters: null }] },
  ])
  // The lengths of the arrays have to match too, so this also proves that the null node, endpoint
  // and cluster id are gone. Numeric ids become texts.
  expect(await readMatterNodes('matter')).toMatchObject([
    { node_id: '1', endpoints: [] },
    { node_id: '2', endpoints: [{ endpointId: 'e1', clusterIds: [6], properties: [] }] },
  ])
})

test('an action can only be started once, even if the tab was closed and opened again', async () => {
  // The promise hands out its `resolve` here, so the test decides when the hub answers and can
  // look at the state before that.
  let respond = (_: null) => {}
  vi.mocked(apiSend).mockReturnValue(new Promise((resolve) => (respond = resolve)))
  const node = { node_id: '68619' } as MatterNode
  const reload = vi.fn()
  // Not awaited: the id is in the set as soon as the call returns. The second `useNodeActions`
  // stands for the reopened tab and sees the same set, so its own call returns false.
  const running = useNodeActions('matter', reload).createDevices(node)
  const actions = useNodeActions('matter', reload)
  expect(actions.creating.has(node.node_id)).toBe(true)
  expect(await actions.createDevices(node)).toBe(false)
  // An answer of null means that no devices were created, which still counts as a success and
  // reloads the nodes.
  respond(null)
  expect(await running).toBe(true)
  expect([actions.creating.size, reload.mock.calls.length]).toEqual([0, 1])
  await vi.waitFor(() => question.value!.answer(true))
})

test.each([true, false])(
  'the diagnostics have no gaps if the hub leaves out the details of its test (success: %s)',
  async (success) => {
    vi.mocked(apiJson).mockResolvedValueOnce({ udpTest: { success } })
    await showDiagnostics('matter')
    await vi.waitFor(() => expect(question.value?.message).toContain('UDP Binding'))
    expect(question.value!.message).not.toContain('undefined')
    // Closes the dialog, so that the second case can't find the text of the first.
    question.value!.answer(true)
  },
)
