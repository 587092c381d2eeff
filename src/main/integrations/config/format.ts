import { isRecord } from "../../../shared/is-record"

/**
 * Changes one entry in the text of a configuration and leaves the rest as its owner wrote it, comments and all. What
 * stands in the way is thrown as what is wrong with the file: "is not valid JSON".
 */
export interface ConfigFormat {
  /** The entry, or none where the text has no such entry or can't be read. */
  read(text: string, path: readonly string[]): Promise<unknown>
  write(text: string, path: readonly string[], entry: ConfigEntry): Promise<string>
  remove(text: string, path: readonly string[]): Promise<string>
}

export type ConfigEntry = Record<string, string | number | string[] | Record<string, string>>

export function valueAt(root: unknown, path: readonly string[]): unknown {
  return path.reduce((inside, key) => (isRecord(inside) ? inside[key] : undefined), root)
}
