/**
 * A shop where the household buys things. If `apiType` is `mercator`, it is the online shop: its
 * products can be searched and put into its cart.
 */
export interface ShoppingStore {
  id: string
  name: string
  apiType: 'manual' | 'mercator'
  url?: string | null
}

export type NewStore = Pick<ShoppingStore, 'name' | 'apiType'>

export interface ShoppingItem {
  id: string
  name: string
  checked: boolean
  count: number
  /** An amount in words, such as "500 g". */
  quantity?: string | null
  category?: string | null
  productUrl?: string | null
  imageUrl?: string | null
}

export interface ShoppingList {
  id: string
  name: string
  shared: boolean
  storeId?: string | null
  store?: Pick<ShoppingStore, 'name' | 'apiType'> | null
  items: ShoppingItem[]
  _count?: { items: number } | null
}

export type NewList = Pick<ShoppingList, 'name' | 'shared'> & { storeId: string | null }

export interface RetailerProduct {
  name: string
  price?: string | number | null
  imageUrl?: string | null
  productUrl: string
}
