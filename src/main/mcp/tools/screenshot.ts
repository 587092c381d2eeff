/*
 * Saves a picture of the editor window as a PNG file and returns both its path and the image. The
 * window is checked first, then the folder is settled, the picture taken, and a file name found
 * that is not yet in use.
 */
import { writeFile } from "node:fs/promises"
import { join } from "node:path"
import { Failure } from "../../../shared/failure"
import type { Screenshot } from "../../../shell/shell"
import { outputFolderField } from "../../calls/fields"
import { outputFolder } from "../../calls/output"
import { tool } from "../../calls/tool"

export interface EditorPicture {
  /** The editor's window, if it is open. */
  editor?: unknown
  screenshot(): Promise<Screenshot>
}

export const screenshot = (windows: EditorPicture) =>
  tool({
    name: "screenshot",
    title: "See the editor window",
    description:
      "Takes a picture of Pelmor's editor window as the user sees it now. Use it when the user speaks of what is on their screen; for frames of the video use capture.",
    example: {},
    input: { output: outputFolderField },
    readOnly: true,
    async run({ output }) {
      // Read at each call, since the window may open or close after the tool is made. Testing it
      // first means that no folder is prepared for a picture that can't be taken.
      if (!windows.editor) {
        throw new Failure(
          "unavailable",
          "The editor window is not open. Open a project with show: true first, or use capture to see frames of the video.",
        )
      }
      const folder = await outputFolder(output, "screenshot")
      const { png, width, height } = await windows.screenshot()
      const path = await writeUnderFreeName(folder, `pelmor_${localStamp(new Date())}`, png)
      return { output: { path, width, height }, images: [{ path, png }] }
    },
  })

/** Two pictures of one second stand side by side. */
async function writeUnderFreeName(folder: string, stem: string, png: Uint8Array): Promise<string> {
  for (let n = 0; ; n++) {
    const path = join(folder, `${stem}${n > 0 ? `-${n}` : ""}.png`)
    try {
      // The wx flag makes the write fail if the file exists, so testing and creating are one step
      // and no earlier picture is overwritten. The next try adds -1, then -2.
      await writeFile(path, png, { flag: "wx" })
      return path
    } catch (error) {
      // Only a taken name is worth another try; any other error, such as a full disk, would repeat
      // without end.
      if ((error as NodeJS.ErrnoException).code !== "EEXIST") throw error
    }
  }
}

/** "2031-05-02_18-00-00" */
function localStamp(now: Date): string {
  // toISOString prints UTC, so the time is shifted to make it show the local clock. At UTC+2 the
  // offset is -120 minutes, and 16:00 UTC becomes 18:00.
  const local = new Date(now.getTime() - now.getTimezoneOffset() * 60_000)
  // The first 19 characters leave out milliseconds and the Z. Colons are replaced because Windows
  // does not allow them in file names.
  return local.toISOString().slice(0, 19).replace("T", "_").replaceAll(":", "-")
}
