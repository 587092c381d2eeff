import { bridge } from "../../../host/bridge"
import { attempt } from "../../ui/toast"
import type { Draft } from "../session/draft"

/** Attaches what was pasted or dropped: a file by its path, and a picture that is none yet as a file of its own. */
export async function attachFiles(draft: Draft, files: readonly File[]): Promise<void> {
  for (const file of files) {
    await attempt(async () => {
      const path = await bridge.getPathForFile(file).catch(() => "")
      draft.add([path || (await saved(file))])
    })
  }
}

async function saved(file: File): Promise<string> {
  const bytes = new Uint8Array(await file.arrayBuffer())
  return (await bridge.invoke("chat:attach-image", bytes, file.type)).path
}

export const pickFiles = (draft: Draft) => attempt(async () => draft.add(await bridge.invoke("chat:pick-files")))
