import { existsSync } from "node:fs"
import type { Addresses, Cookie } from "../loopback/addresses"

// How the browser is told to behave as a part of the app, not as the user's browser.

const QUIET = [
  "--no-first-run",
  "--no-default-browser-check",
  "--disable-background-networking",
  "--disable-component-update",
  "--disable-default-apps",
  "--disable-extensions",
  "--disable-sync",
  "--disable-breakpad",
  // A long film makes thousands of elements at once: to look for garbage among them takes longer than to make them.
  "--js-flags=--min-semi-space-size=16",
  // With the last of them it would compile the app's scripts at each start, and leave unused what it has kept of them.
  "--disable-features=Translate,MediaRouter,BackForwardCache,BackgroundResourceFetch",
  // Our secrets lie elsewhere: without these the browser would ask the user to unlock the system's keyring.
  "--password-store=basic",
  "--use-mock-keychain",
  // Keeps the warning bar away that the host name rules would bring.
  "--test-type",
]

/** Timers, frames and sound run at their full rate whether or not anyone looks. */
const AWAKE = [
  "--disable-background-timer-throttling",
  "--disable-renderer-backgrounding",
  "--disable-backgrounding-occluded-windows",
  "--autoplay-policy=no-user-gesture-required",
]

/** With the last of them, a frame that may not take the focus by itself doesn't get it. */
const PAGE_FEATURES = ["CanvasDrawElement", "MessagePortCloseEvent", "BlockingFocusWithoutUserActivation"]

/** The graphics start anew each time that a shader holds them up, and not only three times. */
const GRAPHICS_STAY = "--disable-gpu-process-crash-limit"

/** Each sandboxed frame runs in a process of its own: project code that never ends holds up nothing but itself. */
const FRAME_PROCESSES = "IsolateSandboxedIframes:grouping/per-document"

/** With it, a model that runs on the processor uses several threads, and takes a fraction of the time. */
const SHARED_MEMORY = "SharedArrayBuffer"

/** Only all of them, and the feature Vulkan, give a GPU canvas that can be drawn into a 2D canvas and read back. */
const SOFTWARE_GRAPHICS = [
  "--enable-unsafe-webgpu",
  "--use-webgpu-adapter=swiftshader",
  "--use-angle=swiftshader",
  "--enable-unsafe-swiftshader",
  "--use-vulkan=swiftshader",
  // Plain canvases stay out of it: there every layer of a picture would cost tens of milliseconds instead of one.
  "--disable-accelerated-2d-canvas",
  // So does what the window paints, which would reach the screen a sixth of a second late, and only 20 times a second.
  "--disable-gpu-rasterization",
  // So do the frames of playing videos: to fetch each one back would take 25 milliseconds.
  "--disable-gpu-memory-buffer-video-frames",
]

export interface BrowserKind {
  /** The browser's own folder, which no other browser uses. */
  profile: string
  isHidden: boolean
  /** Nobody looks at it, so it need not wait for a display between two paints. */
  isUnpaced?: boolean
  addresses: Pick<Addresses, "switches">
  /** It has this one from its start. */
  cookie?: Cookie
}

export function browserSwitches({ profile, isHidden, isUnpaced, addresses }: BrowserKind): string[] {
  const hasCard = hasGraphicsCard()
  const features = [FRAME_PROCESSES, SHARED_MEMORY, ...(hasCard ? [] : ["Vulkan"])]
  return [
    "--remote-debugging-pipe",
    `--user-data-dir=${profile}`,
    ...(isHidden ? ["--headless"] : ["--class=Pelmor"]),
    ...(isUnpaced ? ["--disable-frame-rate-limit", "--disable-gpu-vsync"] : []),
    ...QUIET,
    ...AWAKE,
    GRAPHICS_STAY,
    // The app is dark, and so is a window before its page has drawn.
    "--force-dark-mode",
    `--enable-blink-features=${PAGE_FEATURES}`,
    ...(hasCard ? [] : SOFTWARE_GRAPHICS),
    `--enable-features=${features}`,
    ...(process.getuid?.() === 0 ? ["--no-sandbox"] : []),
    ...addresses.switches,
  ]
}

function hasGraphicsCard(): boolean {
  return process.platform !== "linux" || ["/dev/dri", "/dev/nvidia0", "/dev/dxg"].some(existsSync)
}
