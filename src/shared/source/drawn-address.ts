/**
 * The address of an element that is written once and drawn by several uses of a component: behind where it is written
 * stand the elements that use it, outermost first and one a line.
 */
export const drawnAddress = (written: string, uses: string): string => `${written}^${encodeURIComponent(uses)}`

/** Where an element is written, and by which uses it is drawn if its address says so. An id can hold any letter itself. */
export function splitDrawn(address: string): { written: string; uses?: string[] } {
  const [, written, uses] = /^(.+)\^([\w!'()*.~%-]+)$/s.exec(address) ?? []
  if (written === undefined || !uses!.includes("%3A")) return { written: address }
  try {
    return { written, uses: decodeURIComponent(uses!).split("\n") }
  } catch {
    return { written: address }
  }
}

/** The place by which overrides tell such an element from the others that are drawn by the same code: "Lines in intro". */
export const placeOfUses = (uses: readonly string[]): string =>
  uses
    .map((use) => use.slice(use.indexOf(":") + 1))
    .reverse()
    .join(" in ")

/** Such an address in words: "index.tsx:title, which Card 2 in intro draws". */
export function spokenAddress(address: string): string {
  const { written, uses } = splitDrawn(address)
  return uses ? `${written}, which ${placeOfUses(uses)} draws` : written
}
