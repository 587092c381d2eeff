// What a step of the clock costs that changes ten elements, from the host's message until the patch is applied and
// the timing is read again, in a scene of 300 elements and in one of 3,000.
import { startTestHost } from "../src/renderer/host/test-host/open"

const ROUNDS = 1000

/** Ten elements of the scene follow the clock: one of their props changes, or a new element takes the place of one. */
const STEPS = {
  "ten props change": `effect(() => setProp(node, "y", time() * 100))`,
  "ten elements come and go": `insert(node, () => time() && createElement("rect"))`,
}

/** What the compiler makes of a project: a scene of elements, each with the props of a plain box. */
const project = (count: number, step: string) => `
  const { createElement, effect, insert, insertNode, setProp, useTicker } = require("@pelmor/jsx")
  const append = (parent, tag, props) => {
    const node = createElement(tag)
    for (const name in props) setProp(node, name, props[name])
    if (parent) insertNode(parent, node)
    return node
  }
  module.exports = () => {
    const { time } = useTicker()
    const stage = append(undefined, "stage", { __source: "index.tsx:stage" })
    const scene = append(stage, "scene", { __source: "index.tsx:scene", width: 1920, height: 1080 })
    for (let i = 0; i < ${count}; i++) {
      const node = append(scene, "group", { __source: "index.tsx:" + i, start: i / 10, end: i / 10 + 4, x: i, y: 0 })
      if (i % ${count / 10} === 0) ${step}
    }
    return stage
  }`

const { page, close } = await startTestHost()
for (const [name, step] of Object.entries(STEPS)) {
  const costs: number[] = []
  for (const count of [300, 3000]) {
    const cost = await page.evaluate(
      async (code, rounds) => {
        const mount = await host.runProject({ ok: true, code })
        let start = 0
        for (let i = -rounds / 10; i < rounds; i++) {
          if (i === 0) start = performance.now()
          mount.host.setTime(i / 30)
          await mount.sync()
          mount.spans()
        }
        const cost = (performance.now() - start) / rounds
        mount.destroy()
        return cost
      },
      project(count, step),
      ROUNDS,
    )
    costs.push(cost)
  }
  const [few = 0, many = 0] = costs
  console.log(`${name}: ${few.toFixed(2)} ms of 300, ${many.toFixed(2)} ms of 3,000, ${(many / few).toFixed(2)} times`)
}
await close()
