/**
 * Builds a path from a template, encoding everything that is put into it: ids, keys and file names
 * can hold any character. `apiPath`/devices/${id}`` never leaves its place in the tree.
 */
export function apiPath(parts: TemplateStringsArray, ...values: (string | number)[]): string {
  return parts.reduce((path, part, index) => {
    return path + segment(String(values[index - 1])) + part
  })
}

function segment(value: string) {
  // "." and ".." survive encoding and would climb out of the path.
  if (/^\.{1,2}$/.test(value)) return value.replaceAll('.', '%2E')
  // Hardware addresses are full of colons, which may stand in a path as they are.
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
