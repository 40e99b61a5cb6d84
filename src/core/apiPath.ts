/**
 * Builds the path of a request. Put it in front of a template: apiPath`/devices/${id}`. All
 * inserted values are encoded, because ids, keys and file names can contain any character, even a
 * slash.
 */
export function apiPath(parts: TemplateStringsArray, ...values: (string | number)[]): string {
  return parts.reduce((path, part, index) => {
    return path + segment(String(values[index - 1])) + part
  })
}

function segment(value: string) {
  // `encodeURIComponent` doesn't change "." and "..", but `fetch` would resolve them and request
  // another path.
  if (/^\.{1,2}$/.test(value)) return value.replaceAll('.', '%2E')
  // Colons are allowed in a path, and hardware addresses contain many of them.
  return encodeURIComponent(value).replaceAll('%3A', ':')
}

type QueryValue = string | number | boolean | null | undefined

/** Appends a query; values that are null or undefined are left out. */
export function withQuery(path: string, query: Record<string, QueryValue>): string {
  const params = new URLSearchParams()
  for (const [name, value] of Object.entries(query)) {
    if (value !== null && value !== undefined) params.set(name, String(value))
  }
  const text = params.toString()
  return text ? `${path}?${text}` : path
}
