import { stat } from "node:fs/promises"
import { basename, join } from "node:path"
import { invalidInput } from "../../../shared/failure"
import { resolveEntry } from "../../compiler/compile"
import { jsonText } from "../../files/content/json"
import { packageName } from "../../files/folders/folder-name"
import { ifMissing, ifUnusable } from "../../files/if-missing"
import { makeHome } from "../../files/paths"
import { readPackageJson, updatePackageJson } from "../../files/project/package-json"
import { replaceFile } from "../../files/writing/replace-file"
import { log } from "../../log/log"
import { newRecordId } from "../../registry/record-id"
import { ensureAgentGuide } from "./agents-guide"
import { clearPublishedPlan, leaveVideos } from "./copied-folder"
import { ensureTypes } from "./element-types"
import { STARTER, TSCONFIG } from "./starter"

export interface AppFolders {
  docsDir: string
  /** The declarations of the composition elements. */
  jsxTypesDir: string
}

/**
 * Gives any folder what makes it a project, and changes nothing that is there. An id that another project has already
 * is replaced: the folder is a copy.
 */
export async function adoptFolder(
  dir: string,
  { docsDir, jsxTypesDir }: AppFolders,
  isTaken: (id: string) => Promise<boolean>,
): Promise<{ id: string; name: string }> {
  const found = await stat(dir).catch(ifMissing(undefined))
  if (found && !found.isDirectory())
    throw invalidInput(`${dir} is not a folder`, { advice: "Pass the project's folder." })
  await makeHome(dir)
  // A package.json with a mistake stops here, before anything is written beside it.
  await readPackageJson(dir)
  const entry = await entryOf(dir)

  let isCopy = false
  const { pkg } = await updatePackageJson(dir, async (pkg) => {
    isCopy = isId(pkg.projectId) && (await isTaken(pkg.projectId))
    if (isCopy) clearPublishedPlan(pkg)
    const missing = {
      ...((isCopy || !isId(pkg.projectId)) && { projectId: newRecordId() }),
      ...(!pkg.displayName && { displayName: basename(dir) }),
      ...(!pkg.main && { main: entry }),
      ...(!pkg.name && { name: packageName(basename(dir)) }),
    }
    return Object.keys(missing).length > 0 && Object.assign(pkg, missing)
  })
  if (isCopy) await leaveVideos(dir)
  const name = String(pkg.displayName)
  await ensureTypes(dir, jsxTypesDir)
  await ensureAgentGuide(dir, name, docsDir).catch((error) =>
    log("warn", `[projects] could not write the agent guide in ${dir}: ${error.message}`),
  )
  return { id: String(pkg.projectId), name }
}

async function entryOf(dir: string): Promise<string> {
  try {
    return await resolveEntry(dir)
  } catch (error) {
    ifUnusable(undefined)(error)
    // Agents open a new folder and write its first file at the same time.
    await replaceFile(join(dir, "index.tsx"), STARTER, null)
    await replaceFile(join(dir, "tsconfig.json"), jsonText(TSCONFIG), null)
    return resolveEntry(dir)
  }
}

/** The id names files of the app, and the package.json of a received project may hold anything. */
function isId(value: unknown): value is string {
  return typeof value === "string" && /^[\w-]+$/.test(value)
}
