/*
 * Opens the test page in a browser and answers its calls from this process, with the real media
 * and frame handlers working on the test's folder. Calls to those handlers are noted in `asked` on
 * their way, and `run` carries a test's calls the other way, into the page.
 */
import { readFile } from "node:fs/promises"
import { join } from "node:path"
import type { Page } from "puppeteer-core"
import { handleAll, handlePages } from "../../../main/calls/handlers"
import { mediaHandlers } from "../../../main/library/handlers/media"
import { Sources } from "../../../main/library/sources"
import { frameHandlers } from "../../../main/media/frames/frame-readers"
import type { TestFolder } from "../../../main/media/test-media"
import type { Calls } from "../../../shell/shell"
import { openAppPage } from "../test-host/app-page"
import type * as script from "./test-page"

export interface MediaPage {
  page: Page
  /**
   * Handlers set here directly are not noted in `asked`.
   */
  calls: Calls
  /** What the page asked of the main process: each channel with its values. */
  asked: unknown[][]
  /** Calls what `test-page.ts` exports. */
  run<Name extends keyof Script>(
    name: Name,
    ...values: Parameters<Script[Name]>
  ): Promise<Awaited<ReturnType<Script[Name]>>>
  close(): Promise<void>
}

/**
 * Types alone: the module itself touches `document` as it loads, so it can't be imported here.
 */
type Script = Omit<typeof script, "default">

/** A page with the media provider, whose project is the folder. */
export async function openMediaPage(folder: TestFolder): Promise<MediaPage> {
  const { page, loopback, close } = await openAppPage("src/renderer/host/media/test-page.ts", folder.path)
  // Whatever project id the page sends, it gets the folder.
  const projects = { rootDir: folder.path, get: () => ({ dir: folder.path }), workspaceOf: () => undefined }
  const asked: unknown[][] = []
  const calls: Pick<Calls, "handle"> = {
    handle: (channel, answer) =>
      loopback.calls.handle(channel, (caller, ...values: never[]) => {
        // Noted before the answer, so calls that fail count too.
        asked.push([channel, ...values])
        return answer(caller, ...values)
      }),
  }
  // Tests answer for what hears speech.
  const answers = mediaHandlers(new Sources(projects), () => {})
  handleAll(calls, answers)
  handlePages(calls, frameHandlers)
  loopback.calls.handle("media:read-text", async (_caller, _project: string, name: string) => {
    return { name, text: await readFile(join(folder.path, name), "utf8") }
  })
  return {
    page,
    calls: loopback.calls,
    asked,
    // The inner function runs in the page and sees nothing of this scope, so name and values go
    // along as arguments and must survive being serialized.
    run: (name, ...values) =>
      page.evaluate(
        (name, values) =>
          (globalThis as unknown as { script: Record<string, (...all: unknown[]) => never> }).script[name]!(...values),
        name,
        values as unknown[],
      ),
    close,
  }
}
