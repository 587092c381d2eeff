// A file's stamp changes when the file is replaced under its name, so that nothing shows what it held before.

/** Nothing for a source that has no file. */
export type Stamp = string | null

export function fileStamp({ size, mtimeMs }: { size: number; mtimeMs: number }): string {
  return `${size}-${Math.round(mtimeMs)}`
}

/** The sources to read again. `known` holds what each was read with, `now` the answers that came for some of them. */
export function staleSources(
  known: ReadonlyMap<string, Stamp>,
  now: Readonly<Record<string, Stamp | undefined>>,
): string[] {
  return [...known.keys()].filter((source) => {
    const stamp = Object.hasOwn(now, source) ? now[source] : undefined
    return stamp !== undefined && stamp !== known.get(source)
  })
}
