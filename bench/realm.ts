/*
 * Times how long the test host takes to run a project's code in three variants. Each variant runs
 * twelve times in a row, and the whole round is done twice, so that a drift between passes shows.
 * The page also hands back its global `T`, whose entries are reduced to middle values like the
 * total.
 */
import { readFile } from "node:fs/promises"
import { startTestHost } from "../src/renderer/host/test-host/open"
const code = await readFile("/tmp/redraw-lab/code.js", "utf8")
const { page, close } = await startTestHost()
const variants: Record<string, string> = {
  plain: code,
  folded: await readFile("/tmp/redraw-lab/code2.js", "utf8"),
  paren: code.replace(/^function (Part\d+|Project)\(/gm, "var $1 = (function $1(").replace(/^}$/gm, "})"),
}
// Turns `function Part1(a) {…}` into `var Part1 = (function Part1(a) {…});`. The match ends at the
// first line that is a lone unindented brace, so inner blocks must be indented.
variants.paren = code.replace(/^function (Part\d+|Project)\(([\s\S]*?)^}$/gm, "var $1 = (function $1($2});")
for (let pass = 0; pass < 2; pass++)
for (const [name, code] of Object.entries(variants)) {
  const times: number[] = []; const Ts: any[] = []
  for (let i = 0; i < 12; i++) {
    const [ms, T]: any = await page.evaluate(async (code) => {
      // The pause stays outside the measured span and lets the page settle after the previous run.
      await new Promise((r) => setTimeout(r, 300))
      const at = performance.now()
      const mount = await host.runProject({ ok: true, code })
      const ms = performance.now() - at
      await new Promise((r) => setTimeout(r, 100))
      mount.destroy()
      return [ms, (globalThis as any).T]
    }, code)
    times.push(ms); Ts.push(T)
  }
  const med: any = {}
  for (const k in Ts[0]) med[k] = +Ts.map((t) => t[k]).sort((a, b) => a - b)[5].toFixed(1)
  console.log(JSON.stringify(med))
  // The runs are joined before `sort` reorders the array in place, so they print in the order in
  // which they ran.
  console.log(name, times.map((t) => t.toFixed(0)).join(" "), "median", times.sort((a, b) => a - b)[6]!.toFixed(1))
}
await close()
process.exit()
