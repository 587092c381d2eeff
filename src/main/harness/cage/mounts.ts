import type { Access } from "../../calls/named-files"
import { isWithin } from "../folder-rule/paths"

/** What is in the cage at a path, and where it comes from. */
export interface Mount {
  at: string
  from: string
  access: Access
}

export const reading = (at: string, from = at): Mount => ({ at, from, access: "read" })
export const writing = (at: string, from = at): Mount => ({ at, from, access: "write" })

export const bwrapBinds = (mounts: readonly Mount[]): string[] =>
  mounts.flatMap(({ at, from, access }) => [access === "write" ? "--bind-try" : "--ro-bind-try", from, at])

/** What lies in one another is mounted from the outside in; the last word on a path counts. */
export function outerFirst(mounts: readonly Mount[]): Mount[] {
  const byPath = new Map(mounts.map((mount) => [mount.at, mount]))
  return [...byPath.values()].sort((a, b) => a.at.length - b.at.length)
}

/**
 * What has to lie over one another so that these are open beside what the cage has, by the outermost path of each pile: a
 * folder that opens above the project would hide it.
 */
export function pilesOf(opened: readonly Mount[], fixed: readonly Mount[]): Map<string, Mount[]> {
  const outermost = opened.filter(({ at }) => !opened.some((other) => other.at !== at && isWithin(other.at, at)))
  return new Map(
    outermost.map(({ at }) => [at, outerFirst([...opened, ...fixed].filter((mount) => isWithin(at, mount.at)))]),
  )
}

/** How the door brings the piles from one state to another. */
export function doorSteps(before: ReadonlyMap<string, Mount[]>, after: ReadonlyMap<string, Mount[]>): string[] {
  const isSame = (at: string) => JSON.stringify(before.get(at)) === JSON.stringify(after.get(at))
  const closed = [...before.keys()].filter((at) => !isSame(at))
  const opened = [...after].filter(([at]) => !isSame(at)).flatMap(([, pile]) => pile)
  return [...closed.flatMap((at) => ["close", at]), ...opened.flatMap(({ at, from, access }) => [access, from, at])]
}
