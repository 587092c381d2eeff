/** A text is found by its words, in any order and each as far as it is typed. An empty query finds everything. */
export function holdsWords(text: string, query: string): boolean {
  const lower = text.toLowerCase()
  return query
    .toLowerCase()
    .split(/\s+/)
    .every((word) => lower.includes(word))
}
