import { Failure, invalidInput } from "../failure"
import type { AssetKind, AssetProbe } from "./assets"

// A library of media as it is listed: its files, how they are sorted, and what people noted of them.

export interface Asset {
  /** Names its bytes; a replaced file has another one. */
  id: string
  /** Where it lies in its project's library, or its address in a library that projects share. */
  path: string
  /** The absolute path of its bytes. */
  source: string
  kind: AssetKind
  /** In bytes; of a sequence the number of frames. */
  size?: number
  rights?: AssetRights
  /** The bin that it is sorted into; none for the root. */
  bin?: string
  probed?: AssetProbe
  /** Whole milliseconds since 1970. */
  modified?: number
  /** What people noted of it, by the name of the field. */
  log?: Record<string, string>
  /** Its bytes can't be reached now. */
  offline?: true
}

/** Where a file came from, and what its use requires. */
export interface AssetRights {
  /** "unknown" when nobody knows. */
  license: string
  licenseUrl?: string | null
  /** The credit line to show. */
  attribution?: string | null
  attributionRequired?: boolean | null
  creator?: string | null
  provider?: string | null
  sourceUrl?: string | null
}

/** A name that files are sorted under; no folder on disk. */
export interface Bin {
  id: string
  name: string
  /** The bin that it sits in; none for the root. */
  parent?: string
}

export interface Library {
  folders: string[]
  assets: Asset[]
  bins: Bin[]
  /** What is wrong with `assets.yml`, while it has a mistake: rights, bins and logs are missing until it is mended. */
  broken?: string
  /** Which of its folders are too large to be listed, and what to do about it. */
  unlisted?: string
}

/** One change of how a library is sorted. Without a parent or a bin, the root is meant. */
export type BinRequest =
  // Whoever shows the bin before it is made names its id.
  | { kind: "create"; id?: string; name?: string; parent?: string }
  | { kind: "rename"; id: string; name: string }
  | { kind: "delete"; id: string }
  | { kind: "move-bin"; id: string; parent?: string }
  | { kind: "move-assets"; paths: string[]; bin?: string }

export function notListed(path: string): Failure {
  return invalidInput(`${path} is not in the asset library`)
}

/** Whoever asked for a file to go meant the one that was there. */
export function replaced(path: string): Failure {
  return new Failure("conflict", `${path} is another file by now, and stays. Remove it again if it shall go too.`)
}

/** Why a file of a shared library stays as it is: these projects use it. */
export function inUseSentence(address: string, users: readonly string[], change: "renamed" | "deleted"): string {
  const [only] = users
  return users.length === 1
    ? `${address} is used by the project ${only}, so it cannot be ${change}. Remove it from that project first, or copy it into the project (Copy into Project) so it no longer depends on the library.`
    : `${address} is used by ${users.length} projects: ${users.join(", ")}, so it cannot be ${change}. Remove it from them first, or copy it into each (Copy into Project) so they no longer depend on the library.`
}
