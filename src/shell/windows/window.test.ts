/*
 * Opens real windows in two browsers that all tests here share, then asks the browser itself for
 * their bounds or takes pictures of their pages. The helper builds each window the way the app
 * does, around a tab that is still opening. Window methods return before their work is done, so
 * expectations about bounds poll until they hold.
 */
import { mkdtempSync, rmSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { afterAll, describe, expect, onTestFinished, test, vi } from "vitest"
import { Browser } from "../browser/browser"
import { installedBrowser } from "../browser/installed"
import { WindowPage } from "./page"
import { PageWindow } from "./window"

const addresses = { toBrowser: (text: string) => text, toProduct: (text: string) => text, switches: [] }
const profile = mkdtempSync(join(tmpdir(), "pelmor-window-"))
/**
 * Each browser has a profile folder of its own, and the order of the flags must match the names on
 * the left.
 */
const [visible, hidden] = [false, true].map(
  (isHidden) => new Browser(installedBrowser()!, { profile: join(profile, String(isHidden)), isHidden, addresses }),
) as [Browser, Browser]

afterAll(async () => {
  // The browsers stop first, since they work in the folder that goes next.
  await Promise.all([visible.stop(), hidden.stop()])
  rmSync(profile, { recursive: true, force: true })
})

async function open(size: { width: number; height: number; minWidth?: number; minHeight?: number; hidden?: boolean }) {
  const browser = size.hidden ? hidden : visible
  const options = { address: "data:text/html,<title>Window</title>", title: "Window", background: "#1e1e1e", ...size }
  // Not awaited yet: the window takes the promise and queues its sizing on it.
  const opening = browser.open(options)
  const window = new PageWindow(new WindowPage({ address: options.address }, opening, addresses), opening, options)
  // Registered before the wait, so a failed opening still gets its window closed.
  onTestFinished(() => window.close())
  const tab = await opening
  const around = async () => (await tab.browser.ask("Browser.getWindowForTarget", { targetId: tab.id })).bounds
  const resize = async (bounds: { width: number; height: number }) => {
    const { windowId } = await tab.browser.ask("Browser.getWindowForTarget", { targetId: tab.id })
    await tab.browser.ask("Browser.setWindowBounds", { windowId, bounds })
  }
  return { window, tab, around, resize }
}

test("the pages of hidden windows have the whole size that was asked for", async () => {
  const windows = [
    await open({ width: 800, height: 600, hidden: true }),
    await open({ width: 300, height: 200, hidden: true }),
  ]
  const pictures = await Promise.all(windows.map(({ window }) => window.page.capture()))
  expect(pictures.map(({ width, height }) => [width, height])).toEqual([
    [800, 600],
    [300, 200],
  ])
})

describe.skipIf(!process.env.DISPLAY)("on a display", () => {
  test("windows share a browser, have their own size and never stay smaller than their least", async () => {
    const editor = await open({ width: 900, height: 700, minWidth: 600, minHeight: 400 })
    const terminal = await open({ width: 500, height: 300 })
    expect(terminal.tab.browser).toBe(editor.tab.browser)
    // The constructor starts the sizing without handing back a promise, so the size can only be
    // polled for.
    await vi.waitFor(async () => expect(await editor.around()).toMatchObject({ width: 900, height: 700 }))
    await vi.waitFor(async () => expect(await terminal.around()).toMatchObject({ width: 500, height: 300 }))

    // Only the width is below its least: max(300, 600) gives 600, while max(500, 400) leaves 500.
    // The correction comes once the size has rested for 200 ms.
    await editor.resize({ width: 300, height: 500 })
    await vi.waitFor(async () => expect(await editor.around()).toMatchObject({ width: 600, height: 500 }))

    editor.window.toggleFullScreen()
    await vi.waitFor(async () => expect(await editor.around()).toMatchObject({ windowState: "fullscreen" }))
    editor.window.toggleFullScreen()
    // Waits for the normal state too, as the width alone would not show that full screen has
    // ended.
    await vi.waitFor(async () => expect(await editor.around()).toMatchObject({ width: 600, windowState: "normal" }))

    for (const { window } of [editor, terminal]) window.close()
    await vi.waitFor(() => expect(editor.window.isClosed && terminal.window.isClosed).toBe(true))
  })

  test("a window that is asked for while the last one closes opens, and the browser ends with its last window", async () => {
    const last = await open({ width: 500, height: 300 })
    // Closing is not awaited, so the next window is asked for while this one is still going.
    last.window.close()
    const next = await open({ width: 500, height: 300 })
    await last.tab.closed
    expect([last.window.isClosed, next.window.isClosed]).toEqual([true, false])

    next.window.close()
    // Here the wait matters: the browser's last window must be gone before another is asked for,
    // and that one then gets a new browser object.
    await next.tab.closed
    const anew = await open({ width: 500, height: 300 })
    expect(anew.tab.browser).not.toBe(next.tab.browser)
    expect([next.window.isClosed, anew.window.isClosed]).toEqual([true, false])
  })
})
