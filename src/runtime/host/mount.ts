import { createComponent, type JSX } from "solid-js"
import { settle } from "../scene/attach"
import type { SceneNode } from "../scene/node"
import type { World } from "../scene/world"
import { type Host, HostContext } from "./host"
import { render } from "./renderer"

/** What a project's entry file exports: it renders the whole tree. */
export type Component = (props: Record<string, never>) => JSX.Element

/** Renders a project into the host's world; gives the operation that ends it and empties the world again. */
export function mount(component: Component, host: Host): () => void {
  const { world } = host
  let dispose = () => {}
  const end = () => {
    try {
      dispose()
    } finally {
      clear(world)
    }
  }
  try {
    dispose = render(() => inHost(component, host), world.root)
    if (!world.stage) throw new Error("The project must render a <stage> as its root")
  } catch (error) {
    end()
    throw error
  }
  return end
}

function inHost(component: Component, host: Host): SceneNode {
  const tree = createComponent(HostContext.Provider, {
    value: host,
    get children() {
      return createComponent(component, {})
    },
  })
  return tree as unknown as SceneNode
}

/** A node that kept its link to the root would still count as mounted. */
function clear({ root }: World): void {
  for (const child of root.children) {
    child.parent = undefined
    settle(child, undefined)
  }
  root.children = []
  root.reshape()
}
