/*
 * Opens a page for tests with the main process's media handlers installed on its loopback, so that
 * Node code can call functions inside the page. Their names and signatures come from a type-only
 * import, which loads none of that module here.
 */
import type { Page } from "puppeteer-core"
import { installMediaIpc } from "../../../main/media/ipc"
import { Sources } from "../../../main/media/sources"
import type { TestFolder } from "../../../main/media/test-media"
import { openAppPage } from "../test-host/app-page"
import type * as script from "./test-page"

export interface MediaPage {
  page: Page
  /** Calls what `test-page.ts` exports. */
  run<Name extends keyof Script>(
    name: Name,
    ...values: Parameters<Script[Name]>
  ): Promise<Awaited<ReturnType<Script[Name]>>>
  close(): Promise<void>
}

type Script = Omit<typeof script, "default">

/** A page with the media provider, whose project is the folder. */
export async function openMediaPage(folder: TestFolder): Promise<MediaPage> {
  const { page, loopback, close } = await openAppPage("src/renderer/host/media/test-page.ts", folder.path)
  const projects = { rootDir: folder.path, get: () => ({ dir: folder.path }), workspaceOf: () => undefined }
  installMediaIpc(loopback.calls, new Sources(projects), () => {})
  return {
    page,
    // The inner function runs in the page and can't see this closure, so name and values are
    // passed as arguments. They and the result have to survive serialization.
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
