import { computed, type Ref } from 'vue'
import { useRoute, useRouter } from 'vue-router'
import type { MatterNode } from './matterNodes'

export type NodeView = 'nodes' | 'node' | 'endpoint' | 'cluster'

/**
 * Holds which node, endpoint or cluster is open. It is part of the URL, so that the browser's back
 * button works.
 */
export function useNodeBrowser(nodes: Ref<readonly MatterNode[]>) {
  const route = useRoute()
  const router = useRouter()

  const queryValue = (name: string) => {
    const value = route.query[name]
    return typeof value === 'string' ? value : undefined
  }
  const view = computed(() => queryValue('view') ?? 'nodes')
  const node = computed(() => nodes.value.find(({ node_id }) => node_id === queryValue('node')))
  const endpoint = computed(() =>
    node.value?.endpoints.find(({ endpointId }) => endpointId === queryValue('endpoint')),
  )
  const cluster = computed(() => {
    const id = parseInt(queryValue('cluster') ?? '')
    return Number.isNaN(id) ? undefined : id
  })

  /** True if the URL names a node or endpoint that doesn't exist (any more). */
  const isNotFound = computed(
    () =>
      (view.value === 'node' && !node.value) ||
      (['endpoint', 'cluster'].includes(view.value) && !endpoint.value),
  )

  function navigateTo(next: NodeView, nodeId?: string, endpointId?: string, clusterId?: number) {
    const query = { view: next, node: nodeId, endpoint: endpointId, cluster: clusterId }
    console.log('[MatterNodesTab] navigateTo:', query)
    void router.push({ query })
  }

  return { view, node, endpoint, cluster, isNotFound, navigateTo }
}

export type NodeBrowser = ReturnType<typeof useNodeBrowser>
