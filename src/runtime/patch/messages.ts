// What the host's page and the realm say to each other over their one port. Every request that carries an `id` gets
// exactly one patch back with the same `id`.

export type ToRealm =
  | {
      type: "init"
      id: number
      /** The compiled bundle. */
      code: string
      /** The host's whole clock and every value of its inspector. */
      state: RealmState
      /** Whether `hold` records work that a capture or an export waits for. */
      holding: boolean
    }
  | {
      type: "state"
      /** Set where the host waits for the answer. */
      id?: number
      /** Only what changed since the last message. */
      state: RealmState
      /** The boxes in pixels that drawing gave to surfaces. */
      boxes?: SurfaceBox[]
    }
  | { type: "holds"; id: number }
  | { type: "dispose" }

export interface RealmState {
  /** Seconds on the composition's clock. */
  time?: number
  /** Seconds since the previous frame. */
  delta?: number
  playing?: boolean
  /** Output pixels per scene pixel. */
  resolution?: number
  inspect?: Record<string, unknown>
}

export type SurfaceBox = [uid: number, width: number, height: number]

export interface FromRealm {
  type: "patch"
  id?: number
  patch: Patch
  /** Why the request failed, as a sentence. */
  error?: string
  /** Whether held work, or a font that loads, is still to be waited for. */
  pending?: boolean
  /** Why held work came to nothing so far. */
  lost?: string[]
}

/**
 * What changed in the realm's scene graph since the patch before. It names nodes by the realm's uids, and a field that
 * would be empty is absent. It comes from project code: whoever reads it checks every entry.
 */
export interface Patch {
  /** The realm's root; in the first patch only. */
  root?: number
  created?: [uid: number, tag: string][]
  /**
   * Siblings with all in them, as the text that they were made from, and the uses of components that draw them. Their uids
   * follow one another from the first.
   */
  inerts?: [uid: number, json: string, uses?: unknown][]
  text?: [uid: number, text: string][]
  props?: [uid: number, set: Record<string, unknown> | null, unset: string[] | null][]
  /** A node's whole list of children, whenever it changed. */
  children?: [uid: number, children: number[]][]
  /** More of the entries above, as JSON. */
  packed?: string
  dropped?: number[]
  /** What stands on the canvas of each surface and surface paint. */
  surfaces?: [uid: number, bitmap: ImageBitmap][]
  /** What `@inspect` constants were written with, for those read since the last patch. */
  inspect?: [key: string, value: unknown][]
}
