import { loadBundledFonts } from "../fonts/load"
import { localFaces, localFamilies } from "../fonts/local"
import { bridge } from "./bridge"
import { answerCalls } from "./rpc"

/** The hidden window's page: it answers the main process's calls from the moment it announces itself. */
export async function startWorker(): Promise<void> {
  // The first picture that it draws has its text in the right font.
  await loadBundledFonts()
  answerCalls(bridge, { fonts: localFamilies, "font-faces": localFaces })
  bridge.send("worker:ready")
}
