import { spawn } from "node:child_process"
import type { Protocol } from "devtools-protocol"
import type { Drawing, WindowLook } from "../shell"
import { freeProfile, keepNoPasswords } from "./profile"
import { RunningBrowser, type Tab } from "./running-browser"
import { startPage } from "./start-page"
import { type BrowserKind, browserSwitches } from "./switches"

/** A window that is there before it is known what it shows. */
export interface FirstWindow {
  /** Where it waits for that. */
  address: string
  /** Hears when the browser's process is on its way. */
  onStart(): void
}

/** One browser on one profile folder: its process starts with the first window and ends with the last one. */
export class Browser {
  #running: RunningBrowser | undefined
  #permissions: Protocol.Browser.PermissionType[] = []
  #turn: Promise<unknown> = Promise.resolve()
  #windows = 0

  constructor(
    private readonly path: string,
    readonly kind: BrowserKind,
  ) {}

  /** Windows open one after the other: a browser that is still starting can't take over another one. */
  open(look: WindowLook, first?: FirstWindow): Promise<Tab> {
    const tab = this.#turn.then(() => this.#open(look, first))
    this.#turn = tab.catch(() => {})
    return tab
  }

  /** Grants these to every page and refuses all others. */
  permit(permissions: Protocol.Browser.PermissionType[]): void {
    this.#permissions = permissions
    this.#running?.session.tell("Browser.grantPermissions", { permissions })
  }

  /** Nothing while it isn't running. */
  async drawing(): Promise<Drawing | undefined> {
    if (!this.#running || this.#running.isEnding) return undefined
    const { session } = this.#running
    const [{ product, jsVersion }, { gpu }] = await Promise.all([
      session.ask("Browser.getVersion"),
      session.ask("SystemInfo.getInfo"),
    ])
    return {
      browser: product.replace("/", " "),
      scripts: jsVersion,
      cards: gpu.devices.map(({ vendorString, deviceString, driverVersion }) => {
        return { vendor: vendorString, device: deviceString, driver: driverVersion }
      }),
      renderer: String(gpu.auxAttributes?.glRenderer ?? ""),
      features: gpu.featureStatus ?? {},
    }
  }

  async stop(): Promise<void> {
    await this.#running?.stop()
  }

  async #open({ title, background = "#1e1e1e", width, height }: WindowLook, first?: FirstWindow): Promise<Tab> {
    const mark = `window-${++this.#windows}`
    const address = first ? `${first.address}?${mark}` : startPage(title, background, mark)
    const args = [...browserSwitches(this.kind), `--window-size=${width},${height}`, `--app=${address}`]
    const running = this.#running
    if (running && !running.isEnding) {
      try {
        const tab = await this.#join(running, mark, address, args)
        await this.#equip(running)
        return tab
      } catch (error) {
        // It may have ended with its last window before it could open this one.
        if (this.#running === running && !running.isEnding) throw error
      }
    }
    await running?.ended
    const started = await this.#start(args)
    first?.onStart()
    const isEquipped = this.#equip(started)
    const tab = await started.page(mark)
    await isEquipped
    return tab
  }

  /** Gives it what its pages need. It forgets that with its last window, which may close while the next one opens. */
  async #equip({ session }: RunningBrowser): Promise<void> {
    session.tell("Browser.grantPermissions", { permissions: this.#permissions })
    const cookies = this.kind.cookie ? [this.kind.cookie] : []
    // Where it fails, the browser has ended, and its page says why.
    await session.ask("Storage.setCookies", { cookies }).catch(() => {})
  }

  /** Opens a further window in the running browser. */
  #join(running: RunningBrowser, mark: string, address: string, args: string[]): Promise<Tab> {
    const tab = running.page(mark)
    if (this.kind.isHidden) {
      running.session.tell("Target.createTarget", { url: address, newWindow: true })
    } else {
      // A second start on the same profile asks the running browser for the window and ends.
      const messenger = spawn(this.path, args, { stdio: ["ignore", "ignore", "ignore", "pipe", "pipe"] })
      messenger.on("error", () => {})
      tab.catch(() => messenger.kill())
    }
    return tab
  }

  async #start(args: string[]): Promise<RunningBrowser> {
    await freeProfile(this.kind.profile)
    await keepNoPasswords(this.kind.profile)
    const running = new RunningBrowser(this.path, args, this.kind.isHidden)
    running.ended.then(() => {
      if (this.#running === running) this.#running = undefined
    })
    this.#running = running
    return running
  }
}
