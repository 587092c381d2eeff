/** What counts of a clip, and of the elements in it. */
interface Element {
  readonly tag: string
  readonly props: Readonly<Record<string, unknown>>
}

interface Clip extends Element {
  readonly children: readonly Element[]
}

/** What a cut clip held when its parts were made. */
export type ClipSnapshot = {
  props: Element["props"]
  keys: string[]
  values: unknown[]
  keep: unknown
  children: Element[]
  phases: unknown[]
}

export function snapshotOf({ props, children }: Clip): ClipSnapshot {
  return {
    props,
    keys: Object.keys(props),
    values: Object.values(props),
    keep: copyList(props.keep, 2),
    children: [...children],
    phases: children.map(phaseOf),
  }
}

/** Whether the clip is as it was. Runs on every walk of every frame, so it allocates nothing. */
export function isUnchanged(clip: Clip, last: ClipSnapshot): boolean {
  if (last.props !== clip.props || last.children.length !== clip.children.length) return false
  for (let i = 0; i < last.children.length; i++) {
    const child = clip.children[i]!
    if (child !== last.children[i] || phaseOf(child) !== last.phases[i]) return false
  }
  let seen = 0
  for (const key in clip.props) {
    if (key !== last.keys[seen] || !Object.is(clip.props[key], last.values[seen])) return false
    seen++
  }
  return seen === last.keys.length && sameList(clip.props.keep, last.keep, 2)
}

/** Whether two values are equal, lists compared item by item `levels` deep: a list can change in place. */
function sameList(a: unknown, b: unknown, levels: number): boolean {
  if (levels === 0 || !Array.isArray(a) || !Array.isArray(b)) return Object.is(a, b)
  if (a.length !== b.length) return false
  for (let i = 0; i < a.length; i++) if (!sameList(a[i], b[i], levels - 1)) return false
  return true
}

function copyList(value: unknown, levels: number): unknown {
  return levels > 0 && Array.isArray(value) ? value.map((item) => copyList(item, levels - 1)) : value
}

const phaseOf = (child: Element) => (child.tag === "animation" ? child.props.phase : undefined)
