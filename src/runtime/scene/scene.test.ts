/*
 * Builds small trees by hand, mounts them where a world is needed, and checks what nodes and
 * lookups answer after edits. The edits go straight into `props`, `children` or the `keep` array,
 * and `touch` or `reshape` is called only where a test wants the world told; elsewhere the answer
 * has to be right without notice. Parts of a cut clip are compared by identity across such edits.
 * Since a part is refilled in place, assertions on its old props have to come before the edit that
 * changes them.
 */
import { expect, test } from "vitest"
import { partAddress } from "../../shared/source/address"
import { COMPOSITION_TAGS, PASCAL_TO_TAG } from "../../shared/source/tags"
import { cutParts, isCut, type SceneNode } from "./node"
import { syncSurfaceSize } from "./surface"
import { append, mount, node } from "./test-tree"
import { tagged } from "./world"

/**
 * Runs of text have no source, so they show up by their tag.
 */
const addresses = (nodes: Iterable<SceneNode>) => [...nodes].map((each) => each.source ?? each.tag)

/**
 * Tells the world nothing, so a lookup that follows has to notice the removal itself. The child
 * must stand in its parent's list: an index of -1 would splice off the last sibling.
 */
function remove(child: SceneNode) {
  const siblings = child.parent!.children
  siblings.splice(siblings.indexOf(child), 1)
  child.parent = undefined
}

/** A scene with a cut clip, a title, and a group whose loop renders two elements without keys. */
function sample() {
  const fadeIn = node("animation", { __source: "a.tsx:in" })
  const fadeOut = node("animation", { __source: "a.tsx:out", phase: "out" })
  // Handed back with the nodes so that tests can change the very list that the clip holds.
  const keep = [
    [0, 1],
    [2, 3],
  ]
  const talk = node("video", { __source: "a.tsx:talk", keep, volume: -3, transition: "cut" }, fadeIn, fadeOut)
  const title = node("text", { __source: "a.tsx:title" }, "Hello")
  const loop = () => node("rect", { __source: "a.tsx:loop", __loop: "a.tsx:~0" })
  const marker = node("marker", { __source: "a.tsx:m1" })
  const group = node("group", { __source: "a.tsx:g" }, marker, loop(), loop())
  const scene = node("scene", { __source: "a.tsx:main" }, talk, title, group)
  const world = mount(node("stage", { __source: "a.tsx:stage" }, scene))
  return { world, scene, talk, fadeIn, fadeOut, title, group, marker, keep }
}

test("a cut clip stands as one node for each usable range, behind its own children", () => {
  const { world, scene, talk, fadeIn, fadeOut, keep } = sample()
  const parts = cutParts(talk)
  expect(addresses(world.stage!.walk())).toEqual(
    "stage main talk in out talk~0 talk~1 title #text g m1 loop loop"
      .split(" ")
      .map((id) => (id === "#text" ? id : `a.tsx:${id}`)),
  )
  expect(addresses(scene.nodeChildren())).toEqual(["a.tsx:talk~0", "a.tsx:talk~1", "a.tsx:title", "a.tsx:g"])
  // An animation without a phase goes to the first part, one with "out" to the last.
  expect(parts.map((part) => [part.parent, part.children])).toEqual([
    [scene, [fadeIn]],
    [scene, [fadeOut]],
  ])
  // `keep` and `__source` stay with the clip, and only the last part gets its transition. The
  // second range, 2 to 3 in the file, plays from 1 to 2.
  expect(parts[0]!.props).toEqual({ volume: -3, start: 0, end: 1, sourceIn: 0, sourceOut: 1 })
  expect(parts[1]!.props).toEqual({ volume: -3, start: 1, end: 2, sourceIn: 2, sourceOut: 3, transition: "cut" })
  expect(parts.some(isCut)).toBe(false)

  expect(cutParts(talk)).toBe(parts)
  talk.props.volume = -6
  fadeOut.props.phase = "in"
  // The array keeps its identity here. The change is found because the snapshot copied the list
  // two levels deep, down to the pair's numbers.
  keep[1]![1] = 4
  const changed = cutParts(talk)
  expect(changed.every((part, i) => part === parts[i])).toBe(true)
  // With its phase now "in", the former fade-out moves from the last part to the first.
  expect(changed[0]!.children).toEqual([fadeIn, fadeOut])
  expect(changed[1]!.props).toMatchObject({ volume: -6, sourceOut: 4 })

  // The part left over is detached but remembered by its position, so the same object returns
  // along with the range.
  const range = keep.pop()!
  expect(cutParts(talk)).toEqual([parts[0]])
  keep.push(range)
  expect(cutParts(talk)[1]).toBe(parts[1])
})

test("nodes are found by address and tag, and a stale one never is", () => {
  const { world, title, group, marker, talk, scene, keep } = sample()
  const { shape, timing } = world
  expect(world.bySource("a.tsx:title")).toBe(title)
  expect(world.allBySource("a.tsx:loop")).toEqual(group.childrenOf("rect"))
  expect(world.bySource("a.tsx:talk~1")).toBe(cutParts(talk)[1])
  expect(world.bySource("a.tsx:nope")).toBeUndefined()
  expect(world.byTag("marker")).toEqual([marker])
  expect(tagged(group, "rect")).toHaveLength(2)
  expect(tagged(talk, "rect")).toEqual([])

  title.props.color = "red"
  title.touch("color")
  // A colour is neither an address nor a timing prop, so both counters stand still. Without a
  // name, `touch` has to assume that something moved in time.
  expect([world.shape, world.timing]).toEqual([shape, timing])
  title.touch()
  expect([world.shape, world.timing]).toEqual([shape, timing + 1])
  title.props.__source = "a.tsx:headline"
  title.reshape()
  expect(addresses([world.bySource("a.tsx:headline")!])).toEqual(["a.tsx:headline"])
  expect(world.bySource("a.tsx:title")).toBeUndefined()

  // Neither the pop nor the delete below is announced, yet the old part addresses must stop
  // resolving at once.
  keep.pop()
  expect(world.bySource("a.tsx:talk~1")).toBeUndefined()
  delete talk.props.keep
  expect(world.bySource("a.tsx:talk~0")).toBeUndefined()
  talk.props.keep = keep
  talk.reshape()
  expect(world.bySource("a.tsx:talk~0")).toBe(cutParts(talk)[0])
  remove(talk)
  remove(group)
  expect(world.bySource("a.tsx:talk~0")).toBeUndefined()
  expect(world.byTag("marker")).toEqual([])
  expect(tagged(group, "marker")).toEqual([marker])
  remove(world.stage!)
  expect(tagged(scene, "text")).toEqual([title])
})

test("addresses of elements in loops carry their key", () => {
  // The key follows "#" with its colon escaped, so it can't be taken for the colon between file
  // and id.
  const keyed = node("rect", { __source: "a.tsx:@3", __keyed: true, id: "k:1" })
  expect([keyed.source, keyed.id, keyed.file]).toEqual(["a.tsx:@3#k%3A1", "k:1", "a.tsx"])
  // `String` throws on this object, as its `toString` can't be called. The key becomes empty text
  // and the address ends at "#".
  keyed.props.id = { toString: 1 }
  expect(keyed.source).toBe("a.tsx:@3#")
  // A lone surrogate has no UTF-8 form; `toWellFormed` makes it U+FFFD, seen here as three escaped
  // bytes.
  keyed.props.id = "\ud800"
  expect(keyed.source).toBe("a.tsx:@3#%EF%BF%BD")
  expect(node("rect", { id: 7 }).id).toBe("7")
  expect(node("rect", {}).source).toBeUndefined()
  expect(partAddress("a.tsx:talk~12")).toEqual({ clip: "a.tsx:talk", index: 12 })
  expect(partAddress("a.tsx:talk")).toBeUndefined()
})

test("props that the project does not set are absent, whatever their name", () => {
  const { props } = node("rect")
  // `in` also searches the prototype chain, so a plain object literal would fail this.
  expect(["constructor", "__proto__", "toString"].some((name) => name in props)).toBe(false)
})

test("an id that two files use needs its file", () => {
  const title = (file: string) => node("text", { __source: `${file}:title` })
  const [first, ...others] = [title("a.tsx"), title("a.tsx"), title("b.tsx")]
  const world = mount(node("stage", {}, first!, ...others))
  // Two elements share a.tsx:title, but the message lists that address once. With b.tsx gone they
  // no longer count as ambiguous, and the first is returned.
  expect(() => world.find("title")).toThrow(`"title" is ambiguous: pass file:id (a.tsx:title, b.tsx:title)`)
  remove(others[1]!)
  expect(world.find("title")).toBe(first)
  expect(() => world.find("nope")).toThrow(`No element has id "nope"`)
})

test("listeners hear once of all the changes in a turn", async () => {
  const { world, title } = sample()
  // Lets the turn that built the sample end, so that only the edits below can be counted.
  await Promise.resolve()
  let calls = 0
  const stop = world.onChange(() => calls++)
  title.touch()
  title.reshape()
  await Promise.resolve()
  expect(calls).toBe(1)
  stop()
  title.touch()
  await Promise.resolve()
  expect(calls).toBe(1)
})

test("a text says what is in it, not what decorates it", () => {
  const { group } = sample()
  // The words in `textRange` and `rect` are left out, while the `span` is entered like any
  // wrapper.
  const text = node("text", {}, "a", node("textRange", {}, "x"), node("span", {}, "b"), node("rect", {}, "x"), "c")
  expect([text.textContent(), group.textContent()]).toEqual(["abc", ""])
})

test("trees run deep", () => {
  const top = node("group")
  let last = top
  // A walk that called itself for each level would risk overflowing the stack at this depth.
  for (let i = 0; i < 20_000; i++) {
    const next = node("group")
    append(last, next)
    last = next
  }
  expect([...top.walk()]).toHaveLength(20_001)
  append(last, node("#text"))
  expect(top.textContent()).toBe("")
})

test("a mirror sends the size of a surface to the realm", () => {
  const surface = node("surface")
  const sizes: number[][] = []
  mount(surface).surfaceBox = (_node, ...size) => sizes.push(size)
  // 99.6 rounds to 100, while 0.2 comes out as 1 and not 0.
  syncSurfaceSize(surface, 99.6, 0.2)
  expect(sizes).toEqual([[100, 1]])
})

test("the later of two active scenes is shown", () => {
  const scenes = [node("scene", { active: true }), node("scene", { active: true }), node("scene")]
  expect(mount(node("stage", {}, ...scenes)).activeScene()).toBe(scenes[1])
})

test("every tag has one spelling that looks like a component", () => {
  // Two tags sharing a spelling would leave the map with fewer entries than there are tags.
  expect([COMPOSITION_TAGS.length, PASCAL_TO_TAG.size, PASCAL_TO_TAG.get("TextRange")]).toEqual([33, 33, "textRange"])
})
