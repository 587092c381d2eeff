// What the page of the test host offers: mounts without media, and their trees as text.

import { type CompileInfo, freshMount, Mount, type MountMedia } from "../mount"

export { written } from "../../../runtime/scene/test-tree"
export { canTakeKeyboard } from "../realm"

export function openMount(
  inspect?: Record<string, unknown>,
  onChange?: () => void,
  onStopped?: (why: string) => void,
): Mount {
  return new Mount({ projectId: "test", openMedia: noMedia, inspect, onChange, onStopped })
}

export const openFreshMount = (projectId: string): Promise<Mount> => freshMount({ projectId, openMedia: noMedia })

export async function runProject(info: CompileInfo): Promise<Mount> {
  const mount = openMount()
  await mount.run(info)
  return mount
}

/** One line for each node: its tag and address, when it plays, its text and its props. */
export function outline(mount: Mount): string[] {
  const spans = mount.spans()
  const lines: string[] = []
  const depths = new Map([[mount.world.root, -1]])
  for (const node of mount.world.root.walk()) {
    const depth = depths.get(node) ?? depths.get(node.parent!)! + 1
    depths.set(node, depth)
    if (node === mount.world.root) continue
    const { __source, __keyed, __loop, ...props } = node.props
    const span = spans.get(node)
    const parts = node.isText
      ? [JSON.stringify(node.text)]
      : [`<${node.tag}>`, node.source, span && `${span.start}–${span.end} s`, JSON.stringify(props)]
    lines.push("  ".repeat(depth) + parts.filter(Boolean).join(" "))
  }
  return lines
}

function noMedia(): MountMedia {
  return {
    live: true,
    playing: false,
    version: 0,
    info: () => undefined,
    pauseAll() {},
    prune() {},
    dispose() {},
  }
}
