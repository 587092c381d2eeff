import { mkdtemp, rm } from "node:fs/promises"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { offerSharedBrowser } from "./src/shell/loopback/shared-browser"

/** Gives a run one browser for its pages, and a temporary folder of its own, so that nothing stays of what the app means to leave there for agents. */
export default async function setup(): Promise<() => Promise<void>> {
  const folder = await mkdtemp(join(tmpdir(), "pelmor-run-"))
  process.env.TMPDIR = folder
  const endBrowser = await offerSharedBrowser()
  return async () => {
    await endBrowser()
    await rm(folder, { recursive: true, force: true, maxRetries: 5 })
  }
}
