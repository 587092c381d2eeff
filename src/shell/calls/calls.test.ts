/*
 * Drives the window's bridge in a real browser against the call table of this same process. One
 * browser and its answers serve all the tests, while each test gets a window of its own, so
 * handlers outlive a test but lines and documents don't. Several tests finish with an awaited
 * `app:echo`: messages keep their order, so its answer shows that what was posted before it has
 * arrived.
 */
import { readdir, readlink } from "node:fs/promises"
import { setTimeout as sleep } from "node:timers/promises"
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from "vitest"
import type { UntypedBridge } from "../../preload/bridge"
import { Failure } from "../../shared/failure"
import { startTestBrowser, type TestBrowser, type TestWindow } from "../loopback/test-browser"
import { Ring } from "./ring"

// The channels here are the test's own.
declare const pelmor: UntypedBridge

let browser: TestBrowser
let window: TestWindow

beforeAll(async () => {
  browser = await startTestBrowser(undefined, { hasDisk: true })
  const { calls } = browser.loopback
  calls.handle("app:echo", (_caller, value: unknown) => value)
  calls.handle("app:address", ({ address, isMainFrame }) => ({ address, isMainFrame }))
  calls.handle("app:refuse", () => Promise.reject(new Failure("busy", "The project is being saved.")))
  // The function fails only when the answer is posted: `copyOut` throws inside the same `try` that
  // awaits the answer, so the page gets a failure instead of waiting forever.
  calls.handle("app:odd", () => () => {})
  calls.handle("app:never", () => new Promise(() => {}))
})
afterAll(() => browser.close())
beforeEach(async () => {
  window = await browser.open()
})
afterEach(async () => {
  vi.restoreAllMocks()
  window.line.close()
  await window.page.close()
})

test("the main process knows who calls", async () => {
  const caller = await window.page.evaluate(() => pelmor.invoke("app:address"))
  expect(caller).toEqual({ address: browser.address, isMainFrame: true })
})

test.each([
  ["app:refuse", "The project is being saved. (busy)"],
  ["app:odd", "A function can't be sent between a page and the main process. (undefined)"],
  ["app:unknown", "Nothing in the app answers app:unknown. (unsupported)"],
  ["secret:echo", "Blocked channel secret:echo (undefined)"],
  ["app:", "Blocked channel app: (undefined)"],
  ["app:echo:more", "Blocked channel app:echo:more (undefined)"],
  ["app:echo more", "Blocked channel app:echo more (undefined)"],
])("a call of %s fails with its reason", async (channel, reason) => {
  // The page joins message and code into one text, so that both are compared. `(undefined)` stands
  // for an error without a code.
  const failure = await window.page.evaluate(async (channel) => {
    try {
      await pelmor.invoke(channel)
    } catch (error) {
      return `${(error as Error).message} (${(error as { code?: string }).code})`
    }
  }, channel)
  expect(failure).toBe(reason)
})

test("one message leaves the page, and no other", async () => {
  const heard: unknown[] = []
  const { calls } = browser.loopback
  const stop = [
    calls.listen("worker:ready", (_caller, value) => heard.push(value)),
    calls.listen("app:echo", () => heard.push("echo")),
  ]
  await window.page.evaluate(async () => {
    pelmor.send("app:echo")
    pelmor.send("worker:ready", 7)
    await pelmor.invoke("app:echo")
  })
  for (const end of stop) end()
  expect(heard).toEqual([7])
})

test("events reach their listeners in order, until those stop listening", async () => {
  await window.page.evaluate(() => {
    const heard: unknown[] = []
    const stop = pelmor.on("mcp:activity", (n: number) => heard.push(`first ${n}`))
    pelmor.on("mcp:activity", (n: number) => {
      heard.push(`second ${n}`)
      // Stops the first listener while event 1 is still being delivered, but after that listener
      // has heard it.
      stop()
    })
    Object.assign(globalThis, { heard })
  })
  for (const n of [1, 2, 3]) window.line.send("mcp:activity", [n])
  const heard = await window.page.evaluate(async () => {
    await pelmor.invoke("app:echo")
    return (globalThis as unknown as { heard: unknown[] }).heard
  })
  expect(heard).toEqual(["first 1", "second 1", "second 2", "second 3"])
  await expect(window.page.evaluate(() => pelmor.on("app:unknown", () => {}))).rejects.toThrow(
    "Blocked event app:unknown",
  )
})

test("large arrays cross whole and in order, in both directions at once", async () => {
  const [sent, heard] = [vi.spyOn(Ring.prototype, "send"), vi.spyOn(Ring.prototype, "hear")]
  // Until the ring is there, arrays of any size take the socket, and the spies would have nothing
  // to count.
  await vi.waitFor(async () => expect(await openRings()).toBe(1))
  const sizes = [20_000_000, 1, 8_294_400, 0, 2 ** 21, 2 ** 21 + 1, 65_536, 9_999_999]
  const faults = await window.page.evaluate(async (sizes) => {
    const make = (size: number, seed: number) => {
      // Whole words are made and the view is cut to size: 5 bytes need 2 words, so the view covers
      // 5 of 8 bytes. The odd factor gives each position another word, which shows up pieces that
      // were swapped or shifted.
      const words = new Uint32Array(Math.ceil(size / 4)).map((_, i) => Math.imul(i + seed, 2654435761))
      return new Uint8Array(words.buffer, 0, size)
    }
    const isSame = (a: Uint8Array, b: Uint8Array) => a.length === b.length && a.every((byte, i) => byte === b[i])
    const order: number[] = []
    const faults = await Promise.all(
      sizes.map(async (size, i) => {
        const bytes = make(size, i)
        const call = pelmor.invoke<{ pair: Uint8Array[] }>("app:echo", { pair: [bytes, make(5, i)] })
        const expected = bytes.slice()
        // Wiping the array right after the call proves that its bytes were taken before `invoke`
        // returned.
        bytes.fill(0)
        const { pair } = await call
        order.push(i)
        return isSame(pair[0]!, expected) && isSame(pair[1]!, make(5, i)) ? [] : [size]
      }),
    )
    return { wrong: faults.flat(), order }
  }, sizes)
  expect(faults).toEqual({ wrong: [], order: sizes.map((_, i) => i) })
  // Six of the eight sizes reach 65,536 bytes, and each takes its 5-byte partner along into the
  // ring. That makes 12 arrays from the main process, more than the 8 sizes; 0 and 1 stay on the
  // socket.
  expect(sent.mock.calls.length).toBeGreaterThan(sizes.length)
  expect(heard.mock.calls.length).toBeGreaterThan(sizes.length)
})

test("thousands of records cross by the ring, with all that they hold", async () => {
  const sent = vi.spyOn(Ring.prototype, "send")
  await vi.waitFor(async () => expect(await openRings()).toBe(1))
  const isSame = await window.page.evaluate(async () => {
    const records = Array.from({ length: 5000 }, (_, i) => ({ name: `"ß€\ud800 ${i}`, at: i === 7 ? Infinity : i / 3 }))
    // The text of 5000 records is far longer than 65,536 letters, so it crosses as the last array,
    // behind the three bytes, and has to be taken off again before they are handed out.
    const call = pelmor.invoke<unknown[]>("app:echo", [records, new Uint8Array([1, 2, 3])])
    const next = pelmor.invoke("app:echo", "next")
    const [back, bytes] = await call
    // JSON writes Infinity as null on both sides of the comparison, so record 7 is checked by
    // itself.
    return [
      JSON.stringify(back) === JSON.stringify(records),
      String((back as typeof records)[7]!.at),
      String(bytes),
      await next,
    ]
  })
  expect(isSame).toEqual([true, "Infinity", "1,2,3", "next"])
  expect(sent).toHaveBeenCalled()
})

test("an array lands in memory that was given back", async () => {
  await vi.waitFor(async () => expect(await openRings()).toBe(1))
  const memory = new Set<ArrayBufferLike>()
  browser.loopback.calls.handle("app:sum", (_caller, bytes: Uint8Array) => {
    // Noted before the release, so that the set counts the buffers used. The page awaits each call
    // before the next, and therefore one buffer can serve all three.
    memory.add(bytes.buffer)
    browser.loopback.calls.release(bytes)
    return bytes.reduce((sum, byte) => sum + byte)
  })
  const sums = await window.page.evaluate(async () => {
    const sums: number[] = []
    for (const byte of [1, 2, 3]) sums.push(await pelmor.invoke("app:sum", new Uint8Array(3_000_000).fill(byte)))
    return sums
  })
  expect([sums, memory.size]).toEqual([[3_000_000, 6_000_000, 9_000_000], 1])
})

test("a reload ends what belonged to the old document and nothing else", async () => {
  const startLargeCalls = async () => {
    await vi.waitFor(async () => expect(await openRings()).toBe(1))
    await window.page.evaluate(() => {
      // Nobody awaits these, so the reload comes while arrays may still be on their way. The
      // `catch` is for calls that end with their document.
      for (let i = 0; i < 5; i++) pelmor.invoke("app:echo", new Uint8Array(9_000_000)).catch(() => {})
      pelmor.invoke("app:never").catch(() => {})
    })
  }
  for (let i = 0; i < 3; i++) {
    await startLargeCalls()
    await window.page.reload()
  }
  await startLargeCalls()
  const length = await window.page.evaluate(
    async () => (await pelmor.invoke<Uint8Array>("app:echo", new Uint8Array(3_000_000))).length,
  )
  expect(length).toBe(3_000_000)
  // Three documents have gone by now, and each must have closed its ring's file; only the current
  // one's is left.
  expect(await openRings()).toBe(1)
  window.line.close()
  await expect(window.page.evaluate(() => pelmor.invoke("app:echo"))).rejects.toThrow("no longer answers")
  await vi.waitFor(async () => expect(await openRings()).toBe(0))
})

test("events wait for a document that loads, and for none other", async () => {
  await window.page.evaluateOnNewDocument(() => {
    if (typeof pelmor === "undefined") return
    const heard: unknown[] = []
    addEventListener("DOMContentLoaded", () => pelmor.on("mcp:activity", (n: number) => heard.push(n)))
    Object.assign(globalThis, { heard })
  })
  await window.page.goto("about:blank")
  // Leaves time for the old document's socket to close. As long as the line still holds that
  // document, an event is posted to it instead of being dropped.
  await sleep(50)
  window.line.send("mcp:activity", ["lost"])
  const arrives = window.page.goto(browser.loopback.addresses.toBrowser(browser.address))
  // Once the request is out, the navigation has begun and the line keeps events for the coming
  // document. `open` then posts them in the order in which they were sent.
  await new Promise<void>((asked) => window.page.once("request", () => asked()))
  window.line.send("mcp:activity", [1])
  window.line.send("mcp:activity", [2])
  await arrives
  const heard = await window.page.evaluate(async () => {
    await pelmor.invoke("app:echo")
    return (globalThis as unknown as { heard: unknown[] }).heard
  })
  expect(heard).toEqual([1, 2])
})

test("picked files tell their paths", async () => {
  await window.page.evaluate(() => {
    document.body.innerHTML = "<input type=file multiple>"
  })
  const input = (await window.page.$("input"))!
  // The names are relative, so the tests must run in the folder that holds these files.
  const names = ["package.json", "README.md", "tsconfig.json"]
  await input.uploadFile(...names)
  const paths = await input.evaluate((input) =>
    Promise.all([...(input as HTMLInputElement).files!].map((file) => pelmor.getPathForFile(file))),
  )
  expect(paths).toEqual(names.map((name) => `${process.cwd()}/${name}`))
})

/**
 * Counts the ring files that this process holds open, by the folder name in their paths. It needs
 * Linux's `/proc`. A descriptor may close between the listing and the reading of its link, hence
 * the empty path instead of a failure.
 */
async function openRings(): Promise<number> {
  const files = await readdir("/proc/self/fd")
  const paths = await Promise.all(files.map((file) => readlink(`/proc/self/fd/${file}`).catch(() => "")))
  return paths.filter((path) => path.includes("File System")).length
}
