import { loadBundledFonts } from "../fonts/load"
import { bridge } from "../host/bridge"
import { answerCalls } from "../host/rpc"
import { METHODS } from "./methods"

/** The hidden window's page: it answers the main process's calls from the moment it announces itself. */
export async function startWorker(): Promise<void> {
  // The first picture that it draws has its text in the right font.
  await loadBundledFonts()
  coverPage()
  answerCalls(bridge, METHODS)
  bridge.send("worker:ready")
}

/**
 * Markup is laid out in the page to be drawn from. Nobody looks at it there, and what is covered never goes to the screen,
 * which would take longer than all the rest.
 */
function coverPage(): void {
  const cover = document.createElement("div")
  cover.style.cssText = "position: fixed; inset: 0; background: black"
  document.body.append(cover)
}
