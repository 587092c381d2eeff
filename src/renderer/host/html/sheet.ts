import type { SafeMarkup } from "./safe-markup"

/** A page to paint. */
export interface Sheet {
  markup: SafeMarkup
  /** Where its media loads from, by the names in the markup. */
  urls: ReadonlyMap<string, string>
  width: number
  height: number
  /** Pixels of the picture for one of the page. */
  scale: number
  /** In seconds, for what moves in the page. */
  time: number
  /** The same for the same page at any time and scale. */
  key: string
}
