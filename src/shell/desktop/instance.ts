import { createHash } from "node:crypto"
import { closeSync, mkdirSync, mkdtempSync, openSync, realpathSync, rmSync, symlinkSync } from "node:fs"
import { createRequire } from "node:module"
import { connect, createServer } from "node:net"
import { dirname, join } from "node:path"
import { text } from "node:stream/consumers"
import type { Instance } from "../shell"

// A file lock of the operating system decides which copy runs: it ends with its process, however that ends, and no
// two processes ever hold it. The socket beside it only carries the arguments of later launches.

const HAND_OVER_WITHIN_MS = 2000

/**
 * Where programs find the user's desktop. An agent starts the app without them, and they change with each login, so
 * the running copy takes those of the latest launch: its windows open where the user is.
 */
const DESKTOP = [
  "DISPLAY",
  "WAYLAND_DISPLAY",
  "XAUTHORITY",
  "XDG_RUNTIME_DIR",
  "XDG_CURRENT_DESKTOP",
  "DBUS_SESSION_BUS_ADDRESS",
]

interface Launch {
  args: string[]
  desktop: NodeJS.ProcessEnv
}

/** `args` are this launch's own, for the copy that runs already. */
export function createInstance(profile: string, args = process.argv.slice(2)): Instance {
  const folder = join(profile, "instance")
  const listeners: ((args: string[]) => void)[] = []
  /** The locked file, in the running copy. */
  let held: number | undefined
  return {
    async lock() {
      if (held !== undefined) return true
      mkdirSync(folder, { recursive: true, mode: 0o700 })
      held = takeLock(join(folder, "lock"))
      await (held === undefined ? handOver(folder, args) : hearLaunches(folder, listeners))
      return held !== undefined
    },
    unlock() {
      if (held !== undefined) closeSync(held)
    },
    onSecondLaunch(listener) {
      listeners.push(listener)
    },
  }
}

/**
 * The compiled part of the package, without the search for it that the package makes: that would take longer than all else
 * that happens before the window.
 */
const NATIVE = `fs-native-extensions/prebuilds/${process.platform}-${process.arch}/fs-native-extensions.node`

interface Native {
  /** Fails with "EAGAIN" where another process holds the file. */
  tryLock(file: number, offset: number, length: number, isExclusive: boolean): void
}

function takeLock(path: string): number | undefined {
  const { tryLock } = createRequire(import.meta.url)(NATIVE) as Native
  const file = openSync(path, "a", 0o600)
  try {
    tryLock(file, 0, 0, true)
    return file
  } catch (error) {
    closeSync(file)
    if ((error as NodeJS.ErrnoException).code === "EAGAIN") return undefined
    throw error
  }
}

async function hearLaunches(folder: string, listeners: ((args: string[]) => void)[]): Promise<void> {
  const server = createServer(async (socket) => {
    // A launch that ended before it said everything asks for nothing.
    const launch: Launch | undefined = await text(socket)
      .then(JSON.parse)
      .catch(() => undefined)
    if (!launch) return
    Object.assign(process.env, launch.desktop)
    for (const listener of listeners) listener(launch.args)
  })
  server.unref()
  rmSync(join(folder, "socket"), { force: true })
  await atSocket(folder, (path) => new Promise((done, fail) => server.once("error", fail).listen(path, done)))
}

/** A copy that is only just starting may not listen yet; whoever must be heard asks for the lock again. */
async function handOver(folder: string, args: string[]): Promise<void> {
  const desktop = Object.fromEntries(DESKTOP.map((name) => [name, process.env[name]]))
  await atSocket(
    folder,
    (path) =>
      new Promise<void>((done) => {
        const socket = connect(path, () => socket.end(JSON.stringify({ args, desktop } satisfies Launch)))
        socket.setTimeout(HAND_OVER_WITHIN_MS, () => socket.destroy())
        socket.on("error", () => {}).on("close", () => done())
        socket.resume()
      }),
  )
}

/** A socket's path may have some 100 bytes, and a profile's can be longer: a link gives it a short one. */
async function atSocket(folder: string, use: (path: string) => Promise<void>): Promise<void> {
  if (process.platform === "win32") {
    const name = createHash("sha256").update(realpathSync(folder).toLowerCase()).digest("hex")
    return use(`\\\\.\\pipe\\pelmor-${name}`)
  }
  const link = join(mkdtempSync("/tmp/pelmor-"), "instance")
  symlinkSync(folder, link)
  try {
    await use(join(link, "socket"))
  } finally {
    rmSync(dirname(link), { recursive: true })
  }
}
