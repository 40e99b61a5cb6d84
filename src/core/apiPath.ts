/**
 * Builds a path from a template, encoding everything that is put into it: ids, keys and file names
 * can hold any character. `apiPath`/devices/${id}`` never leaves its place in the tree.
 */
export function apiPath(parts: TemplateStringsArray, ...values: (string | number)[]): string {
  return parts.reduce((path, part, index) => {
    const value = String(values[index - 1])
    // "." and ".." survive encoding and would climb out of the path.
    return (
      path +
      (/^\.{1,2}$/.test(value) ? value.replaceAll('.', '%2E') : encodeURIComponent(value)) +
      part
    )
  })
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
