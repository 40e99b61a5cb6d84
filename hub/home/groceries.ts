/*
 * Provides the starting data for shopping: stores, products and lists that refer to both. Products
 * become list items through `productItem`, other entries through `item`. Stores and lists are
 * built anew at each call, while `products` is one shared array.
 */
import type { ShoppingItem, ShoppingList, ShoppingStore } from '@/organiser/shopping/types'

/* The household's shopping lists, and the products of the simulated online shop. */

export interface StoredList extends Omit<ShoppingList, 'store' | '_count'> {
  ownerId: string
}

export interface Product {
  id: string
  name: string
  price: string
}

const SHOP = 'https://mercatoronline.si'
export const productUrl = ({ id }: Product) => `${SHOP}/izdelek/${id}`
export const productPicture = ({ id }: Product) => `/pictures/groceries/${id}`

/**
 * The order matters, because `listsOfHome` picks its milk and bread by index, 0 and 3. Add new
 * products at the end.
 */
export const products: Product[] = [
  { id: 'mleko-poltrajno', name: 'Mleko, 3,5 % m. m., 1 l', price: '1,29 €' },
  { id: 'mleko-brez-laktoze', name: 'Mleko brez laktoze, 1 l', price: '1,69 €' },
  { id: 'mleko-ovseno', name: 'Ovseno mleko, 1 l', price: '1,99 €' },
  { id: 'kruh-polbeli', name: 'Kruh, polbeli, 1 kg', price: '2,49 €' },
  { id: 'kruh-rzeni', name: 'Kruh, rženi z drožmi, 700 g', price: '3,19 €' },
  { id: 'jabolka-gala', name: 'Jabolka Gala, 1 kg', price: '1,59 €' },
  { id: 'jabolka-idared', name: 'Jabolka Idared, 2 kg', price: '2,39 €' },
  { id: 'jajca-proste-reje', name: 'Jajca proste reje, 10 kosov', price: '3,29 €' },
  { id: 'sir-edamec', name: 'Sir edamec, rezine, 150 g', price: '2,09 €' },
  { id: 'kava-mleta', name: 'Kava, mleta, 250 g', price: '4,79 €' },
]

/**
 * Lists refer to these ids in `storeId`; a list without a store has null there.
 */
export const storesOfHome = (): ShoppingStore[] => [
  { id: 'mercator', name: 'Mercator', apiType: 'mercator', url: SHOP },
  { id: 'market', name: 'Farmers’ market', apiType: 'manual' },
  { id: 'hardware', name: 'Hardware store', apiType: 'manual' },
]

/**
 * Derives the id from the name, so two items with the same name in a list would share an id.
 * "Dishwasher tablets" becomes `dishwasher-tablets`. `extraFields` comes last and can replace any
 * default.
 */
const item = (name: string, extraFields: Partial<ShoppingItem> = {}): ShoppingItem => ({
  id: name.toLowerCase().replace(/\W+/g, '-'),
  name,
  checked: false,
  count: 1,
  ...extraFields,
})
const bought = { checked: true }

/**
 * Replaces the derived id with the product's own, since `\W` also matches letters such as "ž" and
 * would turn them into hyphens.
 */
export const productItem = (product: Product): ShoppingItem => ({
  ...item(product.name),
  id: product.id,
  productUrl: productUrl(product),
  imageUrl: productPicture(product),
})

/**
 * `ownerId` has to be the id of an account in `initialRecords.ts`.
 */
export const listsOfHome = (): StoredList[] => [
  {
    id: 'groceries',
    ownerId: 'anna',
    name: 'Groceries',
    shared: true,
    storeId: 'mercator',
    items: [
      { ...productItem(products[0]!), count: 4, category: 'Dairy' },
      { ...productItem(products[3]!), category: 'Bakery' },
      item('Butter', { quantity: '250 g', category: 'Dairy' }),
      item('Tomatoes', { quantity: '1 kg', category: 'Vegetables', ...bought }),
      item('Pasta', { count: 3 }),
      item('Dishwasher tablets'),
      item('Cat food', { count: 6, quantity: 'the one with salmon' }),
      item('Bananas', bought),
    ],
  },
  {
    id: 'saturday-market',
    ownerId: 'ana-maria',
    name: 'Saturday market',
    shared: true,
    storeId: 'market',
    items: [
      item('Honey', { quantity: '2 jars' }),
      item('Goat cheese', { quantity: '300 g' }),
      item('Flowers for the hall'),
    ],
  },
  {
    id: 'workshop',
    ownerId: 'anna',
    name: 'Workshop',
    shared: false,
    storeId: 'hardware',
    items: [item('Wood screws', { quantity: '4 × 40 mm' })],
  },
  {
    id: 'surprise',
    ownerId: 'ana-maria',
    name: 'Anna’s birthday',
    shared: false,
    storeId: null,
    items: [item('Candles', { count: 40 })],
  },
]
