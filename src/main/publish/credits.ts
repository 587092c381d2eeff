import type { Credit } from "../../shared/publish/credits"
import { type AssetLibrary, creditLine } from "../library/asset-library"
import type { Worker } from "../windows/worker"

/** The credits that the licences of a scene's files ask for. A file that the scene doesn't use asks for nothing. */
export async function creditsOf(
  { assets, worker }: { assets: AssetLibrary; worker: Worker },
  projectId: string,
  scene: string,
  signal?: AbortSignal,
): Promise<Credit[]> {
  const { credits } = await assets.credits(projectId)
  const owed = credits.filter(({ attributionRequired }) => attributionRequired === true)
  if (owed.length === 0) return []
  const used = new Set(await worker.ask("scene-files", { projectId, id: scene }, signal))
  return owed
    .filter(({ path }) => used.has(path) || used.has(`assets/${path}`))
    .map((file) => ({
      name: file.path.split("/").at(-1)!,
      // The service takes no such brackets.
      text: creditLine(file).replace(/[<>]/g, ""),
      ...(file.creator && { creator: file.creator }),
    }))
}
