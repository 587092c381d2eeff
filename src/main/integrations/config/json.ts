import type { JsonObject } from "jsonc-morph"
import { type ConfigFormat, valueAt } from "./format"

// JSON as people write it in configurations, with comments and trailing commas.

/** Loaded when it is first needed: few runs of the app change a configuration. */
const library = () => import("jsonc-morph")

export const json: ConfigFormat = {
  async read(text, path) {
    return valueAt(await parseValue(text).catch(() => undefined), path)
  },

  async write(text, path, entry) {
    const name = path.at(-1)!
    let parent = await root(text.trim() ? text : "{}\n")
    for (const key of path.slice(0, -1)) {
      const inner = parent.getIfObjectOrCreate(key)
      if (!inner) throw new Error(`has something else than servers at "${key}"`)
      parent = inner
    }
    const written = parent.get(name)
    if (written) written.setValue(entry)
    else parent.append(name, entry)
    return parent.rootNode()!.toString()
  },

  async remove(text, path) {
    if (!text.trim()) return text
    const top = await root(text)
    const parent = path.slice(0, -1).reduce<JsonObject | undefined>((inside, key) => inside?.getIfObject(key), top)
    parent?.get(path.at(-1)!)?.remove()
    return top.rootNode()!.toString()
  },
}

async function parseValue(text: string): Promise<unknown> {
  try {
    // Ten times as fast, and some agents keep megabytes in their configuration.
    return JSON.parse(text)
  } catch {
    return (await library()).parseToValue(text)
  }
}

async function root(text: string): Promise<JsonObject> {
  const { parse } = await library()
  try {
    return parse(text).asObjectOrThrow()
  } catch {
    throw new Error("is not valid JSON")
  }
}
