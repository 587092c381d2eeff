/*
 * Drives `Browser` with the real browser of this machine, each test on a fresh profile folder that
 * is removed afterwards. The tests open windows, send DevTools commands over the sessions of the
 * returned tab, and then look at what is left: files in the profile, cookies, or processes in
 * `/proc`. A second `open` on the same object shows whether the running process was joined or a
 * new one started.
 */
import { spawn } from "node:child_process"
import { once } from "node:events"
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, symlinkSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { pathToFileURL } from "node:url"
import { build } from "esbuild"
import { afterEach, beforeEach, describe, expect, test, vi } from "vitest"
import { Browser } from "./browser"
import { installedBrowser } from "./installed"

const program = installedBrowser()!
const look = { title: "Test", background: "#1e1e1e", width: 400, height: 300 }
/**
 * Where there is a display, a further window is asked for by a second start of the program;
 * hidden, it comes from `Target.createTarget`.
 */
const isHidden = !process.env.DISPLAY
let profile = ""

beforeEach(() => {
  profile = mkdtempSync(join(tmpdir(), "pelmor-browser-"))
})
afterEach(() => rmSync(profile, { recursive: true, force: true }))

const browserOn = (profile: string) => new Browser(program, { profile, isHidden, addresses: { switches: [] } })

/** The processes of a browser name its profile, each of them. */
function processesOn(profile: string): string[] {
  return readdirSync("/proc").filter((pid) => {
    try {
      return /^\d+$/.test(pid) && readFileSync(`/proc/${pid}/cmdline`, "utf8").includes(profile)
    } catch {
      // A process can end between the listing and the read, and then counts as gone.
      return false
    }
  })
}

test("a lock that another machine or a killed browser left keeps no window from opening", async () => {
  mkdirSync(profile, { recursive: true })
  // The link's target reads as host and pid, here `some-other-machine` and 4711. As the host isn't
  // this one, `freeProfile` removes the lock without waiting for that process.
  symlinkSync("some-other-machine-4711", join(profile, "SingletonLock"))
  const browser = browserOn(profile)
  const first = await browser.open(look)
  first.browser.tell("Browser.crash")
  expect(await first.closed).toMatchObject({ reason: expect.stringContaining("the browser ended with") })
  const second = await browser.open(look)
  expect(second.browser).not.toBe(first.browser)
  await browser.stop()
})

test("what a page notes as the app quits is there when it opens again", async () => {
  const file = join(profile, "page.html")
  writeFileSync(file, "<script>onpagehide = () => (localStorage.place = 'here')</script>")
  const browser = browserOn(profile)
  const open = async () => {
    const { page } = await browser.open(look)
    // A new page is held until this call, so it has to come before the navigation.
    await page.ask("Runtime.runIfWaitingForDebugger")
    await page.ask("Page.navigate", { url: pathToFileURL(file).href })
    return (await page.ask("Runtime.evaluate", { expression: "localStorage.place" })).result.value
  }
  expect(await open()).toBeUndefined()
  // Stopping closes the pages first, which fires `pagehide`, and waits for the process to end, by
  // which time the storage is on disk.
  await browser.stop()
  expect(await open()).toBe("here")
  await browser.stop()
})

test("a window that opens as the last one closes is known as the app's", async () => {
  const cookie = { url: "http://app.localhost", name: "app", value: "key", httpOnly: true, sameSite: "Strict" } as const
  const browser = new Browser(program, { profile, isHidden: true, addresses: { switches: [] }, cookie })
  const first = await browser.open(look)
  first.browser.tell("Target.closeTarget", { targetId: first.id })
  // It has closed before anything here hears of that.
  Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, 500)
  const second = await browser.open(look)
  expect(second.browser).toBe(first.browser)
  // The browser forgets its cookies with its last window, so this one is there only because
  // joining sets it again.
  expect((await second.browser.ask("Storage.getCookies")).cookies).toMatchObject([{ name: "app", value: "key" }])
  await browser.stop()
})

test("a browser never offers to keep the key of an account", async () => {
  const browser = browserOn(profile)
  await browser.open(look)
  await browser.stop()
  const preferences = JSON.parse(readFileSync(join(profile, "Default/Preferences"), "utf8"))
  // `keepNoPasswords` writes just the one setting into a new profile; a `profile` entry shows that
  // the browser has since saved the file itself and kept that setting.
  expect(preferences).toMatchObject({ credentials_enable_service: false, profile: expect.anything() })
})

test("a browser that can't start says why", async () => {
  const missing = new Browser(join(profile, "none"), { profile, isHidden, addresses: { switches: [] } })
  await expect(missing.open(look)).rejects.toThrow("ENOENT")
  // Node stands in for a browser that starts but refuses its switches, for which it exits with
  // code 9.
  const broken = new Browser(process.execPath, { profile, isHidden, addresses: { switches: [] } })
  await expect(broken.open(look)).rejects.toThrow("the browser ended with code 9")
})

describe.skipIf(process.platform !== "linux")("with the processes in sight", () => {
  test("no process outlives the one that opened the windows, even where that is killed", async () => {
    const { outputFiles } = await build({
      stdin: {
        contents: `import { Browser } from "./browser"
          const kind = { profile: ${JSON.stringify(profile)}, isHidden: ${isHidden}, addresses: { switches: [] } }
          await new Browser(${JSON.stringify(program)}, kind).open(${JSON.stringify(look)})
          console.log("open")`,
        resolveDir: import.meta.dirname,
        loader: "ts",
      },
      bundle: true,
      platform: "node",
      format: "esm",
      write: false,
    })
    // The script goes in through stdin, so this process doesn't name the profile on its command
    // line and isn't counted among the browser's.
    const main = spawn(process.execPath, ["--input-type=module"], { stdio: ["pipe", "pipe", "inherit"] })
    main.stdin.end(outputFiles[0]!.text)
    await once(main.stdout, "data")
    expect(processesOn(profile).length).toBeGreaterThan(1)
    // SIGKILL leaves no time to clean up, so only the closing pipe can tell the browser to end.
    main.kill("SIGKILL")
    await vi.waitFor(() => expect(processesOn(profile)).toEqual([]))
  })
})
