/*
 * Brings a project's copies of the type declarations up to date, file by file, overwriting what
 * was there. Trouble is logged or passed over, not thrown, so opening the project goes on.
 */
import { readFile } from "node:fs/promises"
import { join } from "node:path"
import { ifUnreadable } from "../../files/if-missing"
import { ownFile } from "../../files/project/own-files"
import { writeFileAtomic } from "../../files/writing/write-file"
import { log } from "../../log/log"

const FILES = ["index.d.ts", "jsx-runtime.d.ts", "jsx-dev-runtime.d.ts"]

/** Copies the declarations of the composition elements into a project. They help its people's editors, no more. */
export async function ensureTypes(project: string, typesDir: string): Promise<void> {
  for (const file of FILES) {
    const types = await readFile(join(typesDir, file)).catch(ifUnreadable(undefined))
    // A declaration that can't be read, or is empty, leaves the project's present copy in place.
    if (!types) continue
    try {
      await writeFileAtomic(await ownFile(project, join(".pelmor", "jsx", file)), types)
    } catch (error) {
      log("warn", `[projects] ${project} opens without the types of its elements: ${(error as Error).message}`)
      return
    }
  }
}
