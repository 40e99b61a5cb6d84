import { reactive } from 'vue'
import { confirmDialog, noticeDialog } from '@/ui/confirmDialog'
import { requestErrorText } from '../../frame/requestErrorText'
import {
  createNodeDevices,
  deleteNode,
  interviewNode,
  type MatterNode,
  type CreatedDevices,
} from './matterNodes'

/**
 * The ids of the nodes for which an action is running. They are kept outside the component, so that
 * a user who leaves the tab and returns still sees that the action is running.
 */
const creating = reactive(new Set<string>())
const interviewing = reactive(new Set<string>())
const deleting = reactive(new Set<string>())

/**
 * The actions for a node. They can run for several nodes at the same time, but each only once for
 * the same node. `reload` is called after each success, even if the tab was closed meanwhile.
 */
export function useNodeActions(integrationId: string, reload: () => Promise<void>) {
  async function run(
    busyIds: Set<string>,
    { node_id }: MatterNode,
    request: () => Promise<string[]>,
    toErrorText: (error: unknown) => string,
  ): Promise<boolean> {
    if (busyIds.has(node_id)) return false
    busyIds.add(node_id)
    try {
      const [title, ...rest] = await request()
      void noticeDialog(title!, rest.join('\n'))
      void reload()
      return true
    } catch (error) {
      void noticeDialog(toErrorText(error))
      return false
    } finally {
      busyIds.delete(node_id)
    }
  }

  return {
    creating,
    interviewing,
    deleting,

    createDevices: (node: MatterNode) =>
      run(
        creating,
        node,
        async () => {
          const deviceLines = createdDeviceLines(
            await createNodeDevices(integrationId, node.node_id),
            '',
          )
          return deviceLines.length > 0
            ? ['✅ Devices created successfully!', ...deviceLines]
            : ['✅ No new devices created (may already exist).']
        },
        (error) => `❌ Error: ${requestErrorText(error, 'Device creation failed')}`,
      ),

    async interview(node: MatterNode) {
      const isSure = await confirmDialog({
        title: `Re-interview node ${node.node_id}?`,
        message: 'This will delete and recreate all devices for this node.',
        confirmLabel: 'Re-interview',
      })
      if (!isSure) return
      await run(
        interviewing,
        node,
        async () => {
          const outcome = await interviewNode(integrationId, node.node_id)
          const removed = outcome?.previousDeviceCount
          return [
            '✅ Re-interview complete!',
            ...(removed ? [`Removed ${removed} old device(s).`] : []),
            ...createdDeviceLines(outcome, 'new '),
          ]
        },
        (error) => `❌ Error: ${requestErrorText(error, 'Re-interview failed')}`,
      )
    },

    remove: (node: MatterNode) =>
      run(
        deleting,
        node,
        async () => {
          await deleteNode(integrationId, node.node_id)
          return ['✅ Matter node successfully decommissioned and deleted']
        },
        (error) => `❌ Error deleting node: ${requestErrorText(error, 'Failed to delete node')}`,
      ),
  }
}

export type NodeActions = ReturnType<typeof useNodeActions>

function createdDeviceLines(outcome: CreatedDevices | null, kind: string): string[] {
  const createdCount = outcome?.newDeviceIds?.length
  const unknownCount = outcome?.customDevices?.length
  if (!createdCount) return []
  return [
    `Created ${createdCount} ${kind}device(s).`,
    ...(unknownCount
      ? [`⚠️ ${unknownCount} device(s) need configuration (unknown device type).`]
      : []),
  ]
}
