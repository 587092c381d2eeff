import type { FileVersions } from "../checkpoints/snapshot"

// What of a film a turn has changed: whether there is anything to review, and where a reviewer looks first.

const EDIT_FILE = /\.(tsx?|jsx?|mjs|cjs|json|ya?ml|css|srt|vtt|html?|glsl|wgsl)$/i
const SCENE_FILE = /\.[jt]sx$/i

/** Whether one of the files can change what a viewer sees or hears. */
export const isEdit = (files: readonly FileVersions[]) =>
  files.some((file) => EDIT_FILE.test(file.path) && !isPlan(file))

/** The app keeps there when and with which words a film goes out. */
function isPlan({ path, before, after }: FileVersions): boolean {
  if (path !== "package.json") return false
  try {
    const [was, is] = [before, after].map((text) => JSON.stringify({ ...JSON.parse(text ?? ""), pelmor: undefined }))
    return was === is
  } catch {
    return false
  }
}

/** The ids of the scenes whose own source has changed. */
export async function editedScenes(files: readonly FileVersions[]): Promise<string[]> {
  // Loaded with the first review: the parser behind it would hold up the app's start.
  const { SourceTree, literalId, tagOf } = await import("../../edit/source/tree")
  const scenesIn = (path: string, text: string | null) => {
    try {
      const { elements } = new SourceTree(text ?? "", path)
      const scenes = elements.filter((element) => tagOf(element) === "scene")
      return new Map(scenes.map((scene) => [literalId(scene), text!.slice(scene.node.start!, scene.node.end!)]))
    } catch {
      return new Map<string | undefined, string>()
    }
  }
  return files
    .filter(({ path }) => SCENE_FILE.test(path))
    .flatMap(({ path, before, after }) => {
      const was = scenesIn(path, before)
      return [...scenesIn(path, after)].flatMap(([id, text]) => (id !== undefined && was.get(id) !== text ? [id] : []))
    })
}
