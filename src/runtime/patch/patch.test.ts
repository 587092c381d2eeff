/*
 * Drives an encoder over one world and a mirror over another, then compares the two trees. Realm
 * nodes are built and changed through the renderer, `encode` collects what changed, and `apply`
 * brings it into the host's world. Encoder and mirror both remember what has crossed, so the order
 * of syncs within a test matters. The later tests skip the encoder and hand the mirror malformed
 * patches directly.
 */
import { expect, test } from "vitest"
import { makeInerts } from "../host/inert"
import { createElement, createTextNode, insertNode, setProp } from "../host/renderer"
import type { SceneNode } from "../scene/node"
import { written } from "../scene/test-tree"
import { World } from "../scene/world"
import { SceneEncoder } from "./encoder"
import type { Patch } from "./messages"
import { Mirror } from "./mirror"
import { pack } from "./pack"
import { scrubPatch } from "./scrub"

/** A realm's world and its mirror, with patches crossing between them as they do between two processes. */
function twoSides() {
  const realm = new World()
  const host = new World()
  const encoder = new SceneEncoder(realm.root)
  const mirror = new Mirror(host)
  const cross = (patch: Patch) => {
    // Packing comes before the clone, so values that JSON can't hold must survive
    // `structuredClone` by themselves. A patch with fewer than 200 created nodes passes through
    // `pack` as it is.
    const applied = mirror.apply(structuredClone(pack(patch)))
    // The mirror only reports what kind of change it made; calling `reshape` is left to whoever
    // applies the patch.
    if (applied === "shape") host.reshape()
    return applied
  }
  const sync = () => cross(encoder.encode())
  return { realm, host, encoder, mirror, cross, sync }
}

function element(tag: string, props: Record<string, unknown>, ...children: SceneNode[]): SceneNode {
  const node = createElement(tag)
  for (const [name, value] of Object.entries(props)) setProp(node, name, value)
  for (const child of children) insertNode(node, child)
  return node
}

/**
 * Uids are left out because each side's nodes have their own; the mirror maps the realm's uids to
 * its nodes.
 */
const tree = ({ tag, text, props, children }: SceneNode): unknown[] => [tag, text, { ...props }, children.map(tree)]

/**
 * The new group stands in no world, so the node leaves the realm's world with all below it, and
 * the encoder lists them as dropped.
 */
const remove = (node: SceneNode) => insertNode(element("group", {}), node)

test("the host sees each change of the realm, and only changes cross", () => {
  const { realm, host, encoder, sync } = twoSides()
  const words = createTextNode("one")
  const caption = element("captions", { id: "caption" }, words)
  const clip = element("video", { __source: "a.tsx:clip", keep: [[0, 1]] })
  const scene = element("scene", { id: "scene" }, clip, caption)
  insertNode(realm.root, scene)
  expect(sync()).toBe("shape")
  expect(written(host.root)).toBe("#root(scene(clip caption(one)))")
  // Encoding clears the touched nodes, so a second call without a change in between returns early
  // with no fields.
  expect(encoder.encode()).toEqual({})

  setProp(caption, "x", 5)
  setProp(caption, "onClick", () => {})
  const patch = encoder.encode()
  // A function isn't sendable, so `onClick` is missing from the set props. It isn't listed as
  // unset either, since the host never held it.
  expect(patch).toEqual({ props: [[caption.uid, { x: 5 }, null]] })

  insertNode(caption, createTextNode("two"), words)
  remove(words)
  // Only texts were swapped. The caption has no element children before or after, so its new list
  // counts as "graph", not "shape".
  expect(sync()).toBe("graph")
  expect(written(host.root)).toBe("#root(scene(clip caption(two)))")

  const keep = [
    [0, 1],
    [2, 3],
  ]
  setProp(clip, "keep", keep)
  expect(sync()).toBe("shape")
  // The second range starts at 2, which becomes the `sourceIn` of the node found under the `~1`
  // address.
  expect(host.bySource("a.tsx:clip~1")?.props).toMatchObject({ sourceIn: 2 })
  setProp(clip, "keep", undefined)
  expect(sync()).toBe("shape")
  expect(host.bySource("a.tsx:clip")?.props).toEqual({ __source: "a.tsx:clip" })
})

test("a long film crosses with every kind of value", () => {
  const { realm, host, sync } = twoSides()
  // Repeats every 11 titles. Numbers such as -0 and NaN, null, lists and objects can't go into the
  // packed JSON and cross beside it; the lone surrogate must survive as a JSON escape.
  const values = [1.5, -0, Number.NaN, Infinity, "it's \ud800", true, false, null, [1, [2]], { a: 1 }, new Date(5)]
  // 500 titles with a text each, plus the scene and the root, make 1002 created nodes, well above
  // the 200 from which a patch is packed.
  const titles = Array.from({ length: 500 }, (_, i) =>
    element("text", { id: `t${i}`, value: values[i % values.length] }, createTextNode(`"${i}"`)),
  )
  insertNode(realm.root, element("scene", { id: "scene" }, ...titles))
  expect(sync()).toBe("shape")
  const [scene] = host.root.children
  expect(scene!.children.map(({ props }) => props.value)).toEqual(titles.map(({ props }) => props.value))
  expect(scene!.children.map((title) => title.textContent())).toEqual(titles.map((title) => title.textContent()))
  // Title 7 holds null, so this removal only crosses because the encoder asks whether a name is
  // present, not whether its value is empty.
  setProp(titles[7]!, "value", undefined)
  sync()
  expect(scene!.children[7]!.props).toEqual({ id: "t7" })
})

test.each([undefined, "a.tsx:Reel"])("what one text made, drawn by %s, crosses as that until it changes", (use) => {
  const { realm, host, encoder, cross } = twoSides()
  const inerts = (id: string) =>
    makeInerts(
      JSON.stringify([
        [
          "group",
          ["id", id],
          [
            ["rect", ["id", `${id}-rect`, "x", 1]],
            ["text", [], ["Tom &amp; Jerry"]],
          ],
        ],
        "words",
        ["video", ["id", `${id}-video`]],
      ]),
    ).flatMap((each) => {
      // A top-level string has no node to insert or give a use to.
      if (typeof each === "string") return []
      if (use !== undefined) each.props.__use = use
      return each
    })
  const sync = () => {
    const patch = encoder.encode()
    cross(patch)
    // Whatever crossed, both sides are the same.
    expect(tree(host.root)).toEqual(tree(realm.root))
    return patch
  }
  const scene = element("scene", { id: "scene" })
  insertNode(realm.root, scene)
  const [group, video] = inerts("a")
  const [touched, other] = inerts("b")
  // Changed before it is ever sent, so the "b" nodes can no longer go as their text and have to be
  // created one by one.
  setProp(touched!.children[0]!, "x", 2)
  for (const node of [group!, video!, touched!, other!]) insertNode(scene, node)
  const { created, inerts: texts } = sync()
  // Root and scene plus the five "b" nodes are created singly; the "a" nodes cross as one text.
  expect([created?.map(([, tag]) => tag), texts?.length]).toEqual([["#root", "scene", "group", "rect", "text", "#text", "video"], 1]) // biome-ignore format: short

  const [rect, text] = group!.children
  setProp(rect!, "x", undefined)
  // The encoder makes the nodes from the text again to learn what the host holds. Otherwise the
  // rect would look new and be created twice.
  expect(sync()).toEqual({ props: [[rect!.uid, null, ["x"]]] })
  insertNode(scene, text!, video)
  sync()
  remove(video!)
  remove(group!)
  // The video, the group and its rect go; the text moved to the scene before, so it stays.
  expect(sync().dropped).toHaveLength(3)
  // Dropped nodes were forgotten on both sides, so they have to cross in full again.
  insertNode(scene, video!)
  insertNode(scene, group!)
  sync()
})

test("nodes that move, even under what they held, stay in one place only", () => {
  const { realm, host, sync } = twoSides()
  const inner = element("group", { id: "inner" })
  const outer = element("group", { id: "outer" }, inner)
  const rect = element("rect", { id: "rect" })
  insertNode(realm.root, outer)
  insertNode(realm.root, rect)
  sync()
  insertNode(realm.root, inner)
  insertNode(inner, outer)
  insertNode(outer, rect)
  // Entries go from the top down: the root takes `inner` out of `outer` first. Were `inner` placed
  // first, `outer` would still stand above it and be passed over.
  sync()
  expect(written(host.root)).toBe("#root(inner(outer(rect)))")

  remove(outer)
  setProp(rect, "fill", "red")
  insertNode(inner, rect)
  // The rect is back in the world by now, so only `outer` is dropped. The mirror places children
  // before it drops, which gets the rect out in time.
  sync()
  expect(written(host.root)).toBe("#root(inner(rect))")
  expect(host.byTag("rect")[0]?.props.fill).toBe("red")
})

test("what can't leave the realm is no longer shown with its value before", () => {
  const { realm, host, encoder, cross, sync } = twoSides()
  const rect = element("rect", { fill: "blue", data: "plain" })
  insertNode(realm.root, rect)
  sync()
  setProp(rect, "data", { run() {} })
  setProp(rect, "fill", "red")
  const patch = encoder.encode()
  // The encoder looks only at the type of the prop itself, so an object with a function inside
  // still gets into the patch.
  expect(() => structuredClone(patch)).toThrow()
  // Scrubbing works in place and has to come before `cross`, whose clone would throw. It also
  // lists `data` as unset, so "plain" vanishes from the host.
  expect(scrubPatch(patch)).toEqual(["data"])
  cross(patch)
  expect(host.byTag("rect")[0]?.props).toEqual({ fill: "red" })
})

/**
 * As long as a tag may be; one more character and the mirror refuses it.
 */
const LONGEST = "x".repeat(64)

// biome-ignore format: a table
const SCENE_WITH_RECT = {
  root: 1,
  created: [[1, "#root"], [2, "scene"], [3, "rect"]],
  children: [[1, [2]], [2, [3]]],
}

// biome-ignore format: a table
const ODD_PATCHES: [string, unknown, string][] = [
  ["no fields", null, "#root(scene(rect))"],
  ["lists that are none", { created: 1, text: {}, props: "a", children: null, dropped: 7 }, "#root(scene(rect))"],
  ["uids that are none", { created: [[-4, "a"], [0.5, "a"], ["5", "a"]], children: [[1, [2, -4, 0.5, "5"]]] }, "#root(scene(rect))"],
  ["odd tags", { created: [[4, 7], [5, ""], [6, `${LONGEST}x`], [7, LONGEST]], children: [[3, [4, 5, 6, 7]]] }, `#root(scene(rect(${LONGEST})))`],
  ["a known uid", { created: [[3, "video"]] }, "#root(scene(rect))"],
  ["a text that is none", { created: [[4, "#text"]], text: [[4, 5], [99, "a"]], children: [[3, [4]]] }, "#root(scene(rect()))"],
  ["a tree in itself", { children: [[3, [2, 1, 3]]] }, "#root(scene(rect))"],
  ["a child given twice", { children: [[1, [2, 2]]] }, "#root(scene(rect))"],
  ["a child of two", { created: [[4, "group"]], children: [[1, [2, 4]], [4, [3]]] }, "#root(scene group(rect))"],
  ["the root dropped", { dropped: [1, 99, "2"] }, "#root(scene(rect))"],
  ["a text that is no JSON", { packed: "{" }, "#root(scene(rect))"],
  ["JSON that is no patch", { packed: "[1]", props: 7 }, "#root(scene(rect))"],
  ["inert elements that are none", { inerts: [[4, "{"], [5, "[7]"], [6, '[["", []]]'], [-1, '[["a", []]]'], 8], children: [[3, [4, 5, 6]]] }, "#root(scene(rect))"],
  ["inert elements with a known uid", { inerts: [[3, '[["a", [], [["b", []]]]]']], children: [[1, [2, 4]]] }, "#root(scene(rect) b)"],
  ["good entries among bad", { created: [null, [4, "text"]], children: [[3, [99, 4]], 5] }, "#root(scene(rect(text)))"],
]

// Each row gets a fresh mirror, so no row depends on another. Where an inert element's uid is
// taken, that element gets no address but still counts: `b` inside it becomes 4, not 3.
test.each(ODD_PATCHES)("a patch with %s harms nothing", (_what, patch, tree) => {
  const { host, mirror } = twoSides()
  mirror.apply(SCENE_WITH_RECT)
  mirror.apply(patch)
  expect(written(host.root)).toBe(tree)
})

test("no prop reaches beyond its node", () => {
  const { host, mirror } = twoSides()
  // `JSON.parse` makes `__proto__` an own key, where an object literal would set the prototype
  // instead.
  const set = JSON.parse('{"__proto__": {"polluted": true}, "fill": "red"}')
  mirror.apply(SCENE_WITH_RECT)
  // Uid 99 is unknown and 7 is no prop name; both are passed over while `fill` still reaches the
  // rect.
  mirror.apply({ props: [99, 3].map((uid) => [uid, set, [7]]) })
  const [rect] = host.byTag("rect")
  expect(Object.keys(rect!.props)).toEqual(["fill"])
  expect("polluted" in rect!.props || "polluted" in {}).toBe(false)
})
