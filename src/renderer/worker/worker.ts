import { loadBundledFonts } from "../fonts/load"
import { bridge } from "../host/bridge"
import { answerCalls } from "../host/rpc"
import { METHODS } from "./methods"

/** The hidden window's page: it answers the main process's calls from the moment it announces itself. */
export async function startWorker(): Promise<void> {
  // The first picture that it draws has its text in the right font.
  await loadBundledFonts()
  answerCalls(bridge, METHODS)
  bridge.send("worker:ready")
}
