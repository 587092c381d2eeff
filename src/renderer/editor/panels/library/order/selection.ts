export interface FileSelection {
  /** Library paths, in the order in which they were picked. */
  paths: string[]
  /** The file that a range counts from. */
  anchor: string | null
}

/** What is selected after a click on a file; `order` are the files as they stand on screen. */
export function nextSelection(
  order: readonly string[],
  { paths, anchor }: FileSelection,
  clicked: string,
  { isRange, isToggle }: { isRange: boolean; isToggle: boolean },
): FileSelection {
  const from = anchor === null ? -1 : order.indexOf(anchor)
  if (isRange && from >= 0) {
    const ends = [from, order.indexOf(clicked)].sort((a, b) => a - b) as [number, number]
    return { paths: order.slice(ends[0], ends[1] + 1), anchor }
  }
  if (!isToggle) return { paths: [clicked], anchor: clicked }
  const others = paths.filter((path) => path !== clicked)
  return { paths: others.length < paths.length ? others : [...paths, clicked], anchor: clicked }
}
