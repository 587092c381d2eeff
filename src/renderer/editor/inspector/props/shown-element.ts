import { batch, createComputed, createContext, createSignal, type Signal, useContext } from "solid-js"
import type { Props, SceneNode } from "../../../../runtime/scene/node"
import type { KeyCtl } from "../../ui/fields/key-toggle"
import type { Properties } from "../properties"

/**
 * One element as the picture has it at the playhead. Its fields stay for the next one of its kind, and each wakes for its
 * own value alone: with the playhead, or from clip to clip, few of them change.
 */
export interface ShownElement {
  node: () => SceneNode
  props: Readonly<Props>
  /** The keyframes of each prop that has some. */
  keys: Readonly<Record<string, KeyCtl["state"] | undefined>>
}

const ShownElementContext = createContext<ShownElement>()
export const ShownElementProvider = ShownElementContext.Provider
export const useShownElement = (): ShownElement => useContext(ShownElementContext)!

export function createShownElement({ live, keysOf }: Properties, node: () => SceneNode): ShownElement {
  return { node, props: eachAlone(() => live(node())), keys: eachAlone(() => keysOf(node())) }
}

/** A record of which every reader hears only where what it has read says something else. */
function eachAlone<Value>(now: () => Readonly<Record<string, Value>>): Readonly<Record<string, Value>> {
  const signals = new Map<string, Signal<Value | undefined>>()
  let last: Readonly<Record<string, Value>> = {}
  createComputed(() => {
    last = now()
    batch(() => {
      for (const [name, [, set]] of signals) set(() => last[name])
    })
  })
  function read(name: string): Value | undefined {
    const signal = signals.get(name) ?? createSignal(last[name])
    signals.set(name, signal)
    return signal[0]()
  }
  return new Proxy({}, { get: (_, name) => read(String(name)) })
}
