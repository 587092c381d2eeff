/*
 * Turns a name and an optional frame size into a new project folder with starter source, settings
 * and an asset folder. The input is checked and the composition made first; then a free folder
 * name is chosen and filled within one serial turn per parent, and the folder's path is returned.
 */
import { basename, join } from "node:path"
import { invalidInput } from "../../../shared/failure"
import { PROJECT_RATES } from "../../../shared/frame-rate"
import { jsonText } from "../../files/content/json"
import { folderName, freeFolder, packageName } from "../../files/folders/folder-name"
import { makeFolder, makeHome } from "../../files/paths"
import { serial } from "../../files/serial"
import { writeFileAtomic } from "../../files/writing/write-file"
import { newRecordId } from "../../registry/record-id"
import { EMPTY_MANIFEST, type Frame, GITIGNORE, readme, starterFor, TSCONFIG } from "./starter"

const RATE_MAX = 240

/** Makes a project's folder in another one, with all that its people, their editors and agents need to start. */
export function createFolder(
  parent: string,
  given: string,
  size: Partial<Record<keyof Frame, unknown>>,
  docsDir: string,
): Promise<string> {
  const name = given.trim() || "Untitled"
  // A rate that is refused throws here, before anything is on disk.
  const composition = starterFor({
    width: pixels(size.width, 1920),
    height: pixels(size.height, 1080),
    fps: checkRate(size.fps),
  })
  // Duplicating a project uses the same key, so two calls for one parent don't settle on the same
  // free name.
  return serial(`create#${parent}`, async () => {
    const folder = await freeFolder(parent, folderName(name))
    // The package takes its name from the folder that was really chosen, while the display name
    // stays as it was given, only trimmed.
    const pkg = {
      name: packageName(basename(folder)),
      projectId: newRecordId(),
      displayName: name,
      private: true,
      type: "module",
      main: "index.tsx",
      devDependencies: { "solid-js": "^1.9.0" },
    }
    await makeHome(folder)
    await makeFolder(join(folder, "assets"))
    const files = {
      "index.tsx": composition,
      "package.json": jsonText(pkg),
      "tsconfig.json": jsonText(TSCONFIG),
      ".gitignore": GITIGNORE,
      "README.md": readme(name, docsDir),
      "assets.yml": EMPTY_MANIFEST,
    }
    for (const [file, text] of Object.entries(files)) await writeFileAtomic(join(folder, file), text)
    return folder
  })
}

/** A size goes into source text, so it is a whole number whatever was given. */
function pixels(value: unknown, fallback: number): number {
  // "1280.4" becomes 1280; 0.4 rounds to 0 and so gives the fallback, as do a missing value, a
  // negative one and text that is no number.
  const number = Math.round(Number(value))
  return number > 0 && Number.isFinite(number) ? number : fallback
}

function checkRate(fps: unknown): number | undefined {
  // Null and undefined leave the rate to the starter; the text "30" is refused, as only numbers
  // pass.
  if (fps == null || (typeof fps === "number" && fps > 0 && fps <= RATE_MAX)) return fps ?? undefined
  throw invalidInput(`${fps} is not a frame rate; use one of ${PROJECT_RATES.join(", ")}.`)
}
