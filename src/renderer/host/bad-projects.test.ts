/*
 * Runs small faulty projects in a browser page and compares what their mounts report. Each source
 * is compiled here in Node and crosses into the page as a string. The functions given to
 * `evaluate` run in the page, where `host` is a global, and see nothing of this file but their
 * arguments; errors therefore come back as their messages. One page serves all tests that leave it
 * usable, so most mounts are destroyed when a test is done with them. The two tests that patch a
 * prototype of the page or end a realm's process start a host of their own.
 */
import { once } from "node:events"
import { type AddressInfo, createServer } from "node:net"
import type { CDPSession, Frame } from "puppeteer-core"
import { afterAll, beforeAll, expect, test, vi } from "vitest"
import { compileScene, compileSource, startTestHost, type TestHost } from "./test-host/open"

// What a project does wrong is its own affair: its mount says so, and all else goes on.

let browser: TestHost
let page: TestHost["page"]

beforeAll(async () => {
  browser = await startTestHost()
  page = browser.page
})
afterAll(() => browser.close())

/**
 * The smallest body that renders properly, so that a case using it can fail only for the reason it
 * names.
 */
const STAGE = "<stage><scene /></stage>"

// Each row has the end of the test's name, the project's source and the sentence expected. A
// regular expression stands where the browser words the error itself.
test.each([
  ["throws as it renders", `export default () => { throw new Error("No data for May.") }`, "No data for May."],
  ["throws as it loads", `const rows = undefined; export default rows.map(String)`, /^Cannot read .*'map'/],
  ["exports no component", "export const Film = 3", "The entry file must default-export a component."],
  ["exports a value", "export default 3", "The entry file must default-export a component."],
  ["renders no stage", "export default () => <scene />", "The project must render a <stage> as its root"],
  [
    "shows a record",
    `export default () => <stage><text id="name">{{ first: "Ines" }}</text></stage>`,
    "<text> (index.tsx:name) was given a value of type object to show. Give it an element, a text or a number.",
  ],
  [
    "imports what the realm lacks",
    `import { Portal } from "solid-js/web"; export default () => <Portal>${STAGE}</Portal>`,
    `Cannot resolve "solid-js/web" at runtime: a project can import only solid-js, solid-js/store and @pelmor/jsx here, and static https imports are unsupported.`,
  ],
  [
    "reads the clock too early",
    `import { useTicker } from "@pelmor/jsx"; const { time } = useTicker(); export default () => ${STAGE}`,
    "useTicker only works inside a mounted project (call it in a component body)",
  ],
])("a project that %s says so", async (_what, source, sentence) => {
  const seen = await page.evaluate(
    async (code) => {
      const mount = host.openMount()
      // A run that succeeds would give something other than a message here, and the comparison
      // below would fail.
      const why = await mount.run({ ok: true, code }).catch((error: Error) => error.message)
      // Read before `destroy`, to see what the failed run left in the tree.
      const left = host.written(mount.world.root)
      mount.destroy()
      return [why, left]
    },
    await compileSource(source),
  )
  // A bare "#root" means that the failed project put no node into the scene.
  expect(seen).toEqual([typeof sentence === "string" ? sentence : expect.stringMatching(sentence), "#root"])
})

// Three projects share the page: one that loops as it loads, one that loops once the time passes
// 1, and a good one that must load while the first is stuck.
test("a project that never ends holds up neither this page nor the next project", async () => {
  const endless = await compileScene("while (true) {}", "")
  // The effect returns at once while the time is 1 or less, so this project loads normally and
  // gets stuck only after `setTime(2)`.
  const laterEndless = await compileScene("createEffect(() => { while (time() > 1) {} })", "<rect />")
  const good = await compileScene("", `<rect id="rect" />`)
  const seen = await page.evaluate(
    async (endless, laterEndless, good) => {
      // Nobody wants to wait out the real limits here: the next wait of that length is a short one.
      const wait = setTimeout
      // Cuts the next wait of exactly `limitMs` to 300 ms, then puts the real function back. Waits
      // of other lengths pass unchanged and leave the replacement in place for the one it is meant
      // for.
      const shorten = (limitMs: number) => {
        globalThis.setTimeout = ((run: () => void, ms: number) => {
          if (ms === limitMs) globalThis.setTimeout = wait
          return wait(run, ms === limitMs ? 300 : ms)
        }) as typeof wait
      }
      const why = (error: Error) => error.message

      // Loaded before the first `shorten`, so that its own start doesn't use up the short wait
      // meant for `stuck`.
      const later = await host.runProject({ ok: true, code: laterEndless })
      shorten(60_000)
      const stuck = host.openMount()
      // Not awaited: the next project has to load while this one is still looping. The `catch` is
      // attached at once, so the failure is never an unhandled rejection.
      const start = stuck.run({ ok: true, code: endless }).catch(why)
      const next = await host.runProject({ ok: true, code: good })
      const tree = host.written(next.scene())
      later.host.setTime(2)
      shorten(30_000)
      const step = later.sync().catch(why)
      const reasons = [await start, await step]
      // Asked while the mount is still stuck and with the real limit back in force, so it is
      // `destroy` that ends it. The last `sync` comes after the closing and must give the same
      // reason.
      const unfinished = later.sync().catch(why)
      for (const mount of [stuck, later, next]) mount.destroy()
      reasons.push(await unfinished, await later.sync().catch(why))
      return { tree, reasons }
    },
    endless,
    laterEndless,
    good,
  )
  expect(seen).toEqual({
    tree: "main(rect)",
    reasons: [
      "The composition did not answer within 60 s; it may be stuck in a loop.",
      "The composition did not answer within 30 s; it may be stuck in a loop.",
      "This mount was closed.",
      "This mount was closed.",
    ],
  })
})

// 1e9 seconds divided by 3600 is 277,777.8, hence the 277,778 hours in the message.
test("a length that no film has is a mistake in the source", async () => {
  const code = await compileScene("", `<rect id="sky" end={1e9} />`)
  const why = await page.evaluate((code) => host.runProject({ ok: true, code }).catch(({ message }) => message), code)
  expect(why).toMatch(/sky\) ends after 277,778 hours, and no film is longer than 100\. Give it an earlier end\.$/)
})

// Listens on a local port and lets the project try to connect there through WebRTC, once with its
// own window's constructor and once with that of a frame it adds.
test("a project reaches no port of this machine, neither by itself nor by a frame that it makes", async () => {
  let calls = 0
  // Port 0 lets the system pick a free one. A connection is counted and dropped at once, since the
  // attempt alone decides the test.
  const service = createServer((call) => {
    calls++
    call.destroy()
  }).listen(0, "127.0.0.1")
  await once(service, "listening")
  const { port } = service.address() as AddressInfo
  // The data channel gives the offer something to negotiate; without it no candidates would be
  // gathered and the server would not be contacted. A way that throws, for instance because the
  // constructor is missing, is swallowed and counts as no connection.
  const code = await compileScene(
    `const ways = [
       () => globalThis,
       () => document.body.appendChild(document.createElement("iframe")).contentWindow,
     ]
     const tried = ways.map(async (way) => {
       const { RTCPeerConnection } = way()
       const urls = "turn:127.0.0.1:${port}?transport=tcp"
       const line = new RTCPeerConnection({ iceServers: [{ urls, username: "a", credential: "b" }] })
       line.createDataChannel("line")
       await line.setLocalDescription(await line.createOffer())
       await new Promise((later) => setTimeout(later, 1000))
     })
     for (const each of tried) each.catch(() => {})`,
    "<rect />",
  )
  await page.evaluate(async (code) => {
    const mount = await host.runProject({ ok: true, code })
    // Longer than the second that the project itself waits, so a late attempt is still counted.
    await new Promise((later) => setTimeout(later, 2000))
    mount.destroy()
  }, code)
  service.close()
  expect(calls).toBe(0)
})

// The last case takes nothing by itself: there, the Tab keys among those typed could carry the
// focus into the project.
test.each([
  ["by its window and a field", "window.focus(); field.focus()"],
  ["by a dialog", "dialog.close(); dialog.showModal()"],
  ["by a frame of its own", "nested.focus(); nested.contentWindow.focus()"],
  ["as the person goes on with Tab", ""],
])("a project that takes the focus %s hears nothing of what the person types", async (_how, take) => {
  // The project grabs the focus once as it starts and again every 5 ms. Its listener captures on
  // the window and adds each key to the text, so the text stays "-" only if no key arrives.
  const code = await compileScene(
    `const [keys, setKeys] = createSignal("-")
     const add = (name, into = document.body) => into.appendChild(document.createElement(name))
     const field = add("input")
     const dialog = add("dialog")
     add("input", dialog).autofocus = true
     const within = { allow: "focus-without-user-activation *", srcdoc: "<input autofocus>" }
     const nested = Object.assign(add("iframe"), within)
     addEventListener("keydown", ({ key }) => setKeys(keys() + key), true)
     const take = () => { ${take} }
     take()
     setInterval(take, 5)`,
    "<text>{keys()}</text>",
  )
  // The handle keeps the mount in the page for the second `evaluate`, as a mount can't be copied
  // to Node.
  const mount = await page.evaluateHandle(async (code) => {
    const field = document.createElement("input")
    document.body.prepend(field)
    field.focus()
    // Listens on the document and not on the field, so a key counts wherever in this page the
    // focus is. The title serves as a store that typing itself doesn't change.
    document.onkeydown = ({ key }) => {
      field.title += key
    }
    return host.runProject({ ok: true, code })
  }, code)
  for (const key of ["s", "k", "-", "1", "Tab", "2", "Tab", "3"] as const) {
    await page.keyboard.press(key)
    // At 20 ms a key, the project has time for several grabs between two of them.
    await new Promise((later) => setTimeout(later, 20))
  }
  const heard = await mount.evaluate(async (mount) => {
    // Lets the project's latest changes arrive before the tree is read; otherwise a key that it
    // heard might not show yet.
    await mount.sync()
    const byProject = host.written(mount.world.root)
    mount.destroy()
    const field = document.querySelector("input")!
    field.remove()
    return [field.title, byProject]
  })
  expect(heard).toEqual(["sk-1Tab2Tab3", "#root(stage(main(@0(-))))"])
})

// Makes each frame of this page carry the permission to take the focus, whatever is assigned to
// its `allow`.
test("where the browser lets frames take the focus, that is known, and a project that does is stopped", async () => {
  const { page, close } = await startTestHost()
  const code = await compileScene("setTimeout(() => window.focus(), 500)", "<rect />")
  const seen = await page.evaluate(async (code) => {
    const set = function (this: HTMLElement) {
      this.setAttribute("allow", "focus-without-user-activation *")
    }
    // Has to come before `openMount`, which is when the setter is needed. It changes the prototype
    // for the whole page, hence the separate host.
    Object.defineProperty(HTMLIFrameElement.prototype, "allow", { set })
    // Settles through the callback that `openMount` takes, because the project is stopped half a
    // second after loading, when no call is there to fail.
    const why = await new Promise((stopped) => {
      void host.openMount({}, undefined, stopped).run({ ok: true, code })
    })
    return [host.canTakeKeyboard, why, document.activeElement?.tagName]
  }, code)
  await close()
  // "BODY" shows that the focus is no longer in the project's frame.
  expect(seen).toEqual([true, expect.stringMatching(/^The composition took the keyboard/), "BODY"])
  expect(await browser.page.evaluate(() => host.canTakeKeyboard)).toBe(false)
})

// Each message changes the signal and posts the next one. Every turn ends, so the realm keeps
// answering and the time limits for a stuck loop don't apply.
test("a project that changes without end is stopped", async () => {
  const code = await compileScene(
    `const [turn, setTurn] = createSignal(0)
     const line = new MessageChannel()
     line.port1.onmessage = () => {
       setTurn(turn() + 1)
       line.port2.postMessage(0)
     }
     line.port2.postMessage(0)`,
    "<rect x={turn()} />",
  )
  const why = await page.evaluate(
    (code) =>
      new Promise((stopped) => {
        void host.openMount({}, undefined, stopped).run({ ok: true, code })
      }),
    code,
  )
  expect(why).toMatch(/^The composition changes by itself without end/)
})

// The run succeeds, as the effect throws only past second 1. The error then has to reach the
// `sync` that follows `setTime(2)`.
test("a project that fails later tells whoever waits", async () => {
  const code = await compileScene(`createEffect(() => { if (time() > 1) throw new Error("No frame.") })`, "<rect />")
  const why = await page.evaluate(async (code) => {
    const mount = await host.runProject({ ok: true, code })
    mount.host.setTime(2)
    const why = await mount.sync().catch((error: Error) => error.message)
    mount.destroy()
    return why
  }, code)
  expect(why).toBe("No frame.")
})

test.each([
  ["navigates away", "The composition navigated away from its sandbox, so it was stopped."],
  ["crashes", "The composition's process ended, most likely for want of memory, so it was stopped."],
])("a mount whose realm %s ends with the reason", async (how, sentence) => {
  // A page of its own: a crash that hits more than the realm then harms no other test, nor the next try.
  const { page, close } = await startTestHost()
  try {
    const code = await compileScene("", "<rect />")
    const mount = await page.evaluateHandle((code) => host.runProject({ ok: true, code }), code)
    // The realm is the frame with another line than the main frame's, which means another process.
    // It is polled for, since the browser may announce it a little later.
    const realm = await vi.waitUntil(() => page.frames().find((frame) => client(frame) !== client(page.mainFrame())))
    // Neither call is awaited: the process or the context that should answer is gone, so the reply
    // may fail or never come.
    if (how === "crashes")
      client(realm)
        .send("Page.crash")
        .catch(() => {})
    else realm.evaluate(() => location.reload()).catch(() => {})
    const why = await mount.evaluate(async (mount) => {
      try {
        // The end is noticed at no fixed moment, so this asks until a `sync` fails.
        for (;;) await mount.sync()
      } catch (error) {
        return (error as Error).message
      }
    })
    expect(why).toBe(sentence)
  } finally {
    await close()
  }
})

// Wraps `postMessage` in the realm so that four malformed messages go ahead of each real one:
// null, a bare string, a patch without content and a patch with broken entries. The tree must
// still be complete after a change of time.
test("project code that speaks on the realm's line itself harms nothing here", async () => {
  const code = await compileScene(
    `const post = MessagePort.prototype.postMessage
     MessagePort.prototype.postMessage = function (message, transfer) {
       const odd = [null, "patch", { type: "patch" }, { type: "patch", patch: { props: [[1]], inspect: [3, [4, 5]] } }]
       for (const other of odd) post.call(this, other)
       post.call(this, message, transfer)
     }`,
    `<rect id="rect" />`,
  )
  const tree = await page.evaluate(async (code) => {
    const mount = await host.runProject({ ok: true, code })
    mount.host.setTime(1)
    await mount.sync()
    const tree = host.written(mount.world.root)
    mount.destroy()
    return tree
  }, code)
  expect(tree).toBe("#root(stage(main(rect)))")
})

/** The line to the process of a frame; a frame that the page draws itself shares the page's. */
const client = (frame: Frame) => (frame as unknown as { client: CDPSession }).client
