import { createHost } from "../runtime/host/host"
import { makeInerts } from "../runtime/host/inert"
import { createElement, effect, insert, insertNode, setProp, useTicker } from "../runtime/host/jsx"
import { type Component, mount } from "../runtime/host/mount"
import { SceneEncoder } from "../runtime/patch/encoder"
import type { SceneNode } from "../runtime/scene/node"
import { World } from "../runtime/scene/world"
import { WRITTEN_PROPS } from "../shared/source/tags"

/** So many that the browser compiles what every element runs through. */
const ROUNDS = 200

/**
 * Runs a small project and throws it away, while the realm waits for its own. A large project then stands in half the
 * time.
 */
export function rehearse(): void {
  const world = new World()
  const encoder = new SceneEncoder(world.root)
  const end = mount(Rehearsal as unknown as Component, createHost(world))
  encoder.encode()
  end()
}

/** Does what compiled elements do. */
function Rehearsal(): SceneNode {
  const { time } = useTicker()
  const stage = createElement("stage")
  for (let i = 0; i < ROUNDS; i++) {
    const text = createElement("text")
    insertNode(stage, text)
    setProp(text, WRITTEN_PROPS, ["x", i, "y", i, "fontSize", 48, "__source", `:text-${i}`])
    insert(text, ["Title"])
    const rect = ["x", i, "y", i, "width", 320, "height", 180, "start", i, "end", i, "__source", `:rect-${i}`]
    const paint = ["solidPaint", ["color", "#fff", "__source", `:paint-${i}`]]
    insert(stage, makeInerts(JSON.stringify([["rect", rect, [paint]]])), text)
    effect((last) => setProp(text, "opacity", time() + i, last))
  }
  return stage
}
