// The sandboxed frame in which a project's code runs.

import { SANDBOX_ALLOW, SANDBOX_FLAGS, SANDBOX_URL, TAKES_FOCUS } from "../../shared/sandbox"
import { productAddress } from "./bridge"

const LOAD_MS = 30_000

const NAVIGATED = "The composition navigated away from its sandbox, so it was stopped."
const CRASHED = "The composition's process ended, most likely for want of memory, so it was stopped."

const LISTENED = "The composition took the keyboard, and would have heard what you type, so it was stopped."

export interface Realm {
  /** The host's end of the one line to the realm. */
  readonly port: MessagePort
  /** Ends the realm, whatever its code is doing. */
  close(): void
  /** Tells, as a sentence, when the realm goes away by itself. */
  onLost(listener: (why: string) => void): void
}

/** Whether realms may take the focus in this browser. That they may not rests on a switch, which a browser can drop. */
export let canTakeKeyboard: boolean | undefined

let prepared: Promise<Realm> | undefined

/**
 * Opens a realm ahead of its need. Each change of a project's source runs in a new one, and its start and the app's
 * fonts take ten times as long as the project itself.
 */
export function prepareRealm(): void {
  if (prepared) return
  const realm = startRealm()
  prepared = realm
  const forget = () => {
    if (prepared === realm) prepared = undefined
  }
  realm.then(({ onLost }) => onLost(forget), forget)
}

/** Gives a realm that nobody has used: realms share nothing. */
export function openRealm(): Promise<Realm> {
  const realm = prepared ?? startRealm()
  prepared = undefined
  return realm
}

async function startRealm(): Promise<Realm> {
  const frame = document.createElement("iframe")
  frame.setAttribute("sandbox", SANDBOX_FLAGS)
  frame.allow = SANDBOX_ALLOW
  frame.setAttribute("aria-hidden", "true")
  frame.tabIndex = -1
  frame.referrerPolicy = "no-referrer"
  // Out of sight but displayed: a frame that isn't may not draw on its canvases.
  frame.style.cssText =
    "position: fixed; left: -20000px; top: 0; width: 16px; height: 16px; border: 0; opacity: 0; pointer-events: none"
  frame.src = productAddress(SANDBOX_URL)
  canTakeKeyboard ??= mayTakeFocus(frame)
  await load(frame)

  const { port1: port, port2 } = new MessageChannel()
  frame.contentWindow?.postMessage({ type: "pelmor-connect" }, "*", [port2])
  return watch(frame, port)
}

/** By the browser's own word: it logs each try. */
function mayTakeFocus({ featurePolicy }: HTMLIFrameElement): boolean {
  return !featurePolicy?.features().includes(TAKES_FOCUS) || featurePolicy.allowsFeature(TAKES_FOCUS)
}

declare global {
  interface HTMLIFrameElement {
    readonly featurePolicy?: { features(): string[]; allowsFeature(name: string): boolean }
  }
}

/** Tells whether the frame had it. */
function giveBackFocus(frame: HTMLIFrameElement): boolean {
  if (document.activeElement !== frame) return false
  frame.blur()
  window.focus()
  return true
}

function load(frame: HTMLIFrameElement): Promise<void> {
  return new Promise((loaded, failed) => {
    const late = setTimeout(() => {
      frame.remove()
      failed(new Error("The composition sandbox did not load in time; reopen the project to try again."))
    }, LOAD_MS)
    const arrive = () => {
      clearTimeout(late)
      loaded()
    }
    frame.addEventListener("load", arrive, { once: true })
    document.body.append(frame)
  })
}

function watch(frame: HTMLIFrameElement, port: MessagePort): Realm {
  const closed = new AbortController()
  const { signal } = closed
  let lost: ((why: string) => void) | undefined
  frame.addEventListener("load", () => lost?.(NAVIGATED), { signal })
  addEventListener("blur", () => giveBackFocus(frame) && lost?.(LISTENED), { signal })
  // Also closes for a navigation, a moment before the new document has loaded.
  port.addEventListener("close", () => setTimeout(() => signal.aborted || lost?.(CRASHED), 1000), { signal })
  return {
    port,
    close() {
      closed.abort()
      port.close()
      frame.remove()
    },
    onLost(listener) {
      lost = listener
    },
  }
}
