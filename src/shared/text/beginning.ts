/** As much of a text as fits, in whole characters as people see them: an emoji with its skin tone is one. */
export function beginningOf(text: string, most: number, sizeOf = (part: string) => part.length): string {
  if (sizeOf(text) <= most) return text
  let end = 0
  let size = 0
  for (const { segment, index } of new Intl.Segmenter().segment(text)) {
    size += sizeOf(segment)
    if (size > most) break
    end = index + segment.length
  }
  return text.slice(0, end)
}
