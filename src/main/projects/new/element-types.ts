import { copyFile } from "node:fs/promises"
import { join } from "node:path"
import { exists, makeFolder } from "../../files/paths"

const FILES = ["index.d.ts", "jsx-runtime.d.ts", "jsx-dev-runtime.d.ts"]

/** Copies the declarations of the composition elements into a project. They help its people's editors, no more. */
export async function ensureTypes(project: string, typesDir: string): Promise<void> {
  if (!(await exists(join(typesDir, "index.d.ts")))) return
  const folder = join(project, ".pelmor", "jsx")
  try {
    await makeFolder(folder)
    for (const file of FILES) {
      if (await exists(join(typesDir, file))) await copyFile(join(typesDir, file), join(folder, file))
    }
  } catch {
    // The project opens without them.
  }
}
