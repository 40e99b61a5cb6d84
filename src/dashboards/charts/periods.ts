/** The periods of a history: `value` for the hub, `label` for a card, `name` for its settings. */
export const periods = [
  { value: '1h', label: '1H', name: '1 Hour' },
  { value: '6h', label: '6H', name: '6 Hours' },
  { value: '24h', label: '24H', name: '24 Hours' },
  { value: '7d', label: '7D', name: '7 Days' },
  { value: '30d', label: '30D', name: '30 Days' },
]
