import type { Stamp } from "../media/stamp"

/** What a film was made from, as the worker that drew it found it. */
export interface MadeFrom {
  /** A digest of the source that ran. */
  source: string
  /** Every file that was shown, heard or read: footage, narration, captions, masks. */
  files: Record<string, Stamp>
}

/** What the digest of a source is made of: the code, and the props that keyed elements have beside it. */
export const sourceText = (code: string, overrides: object): string => JSON.stringify([code, overrides])
