/** "1 clip", "3 clips". */
export const counted = (count: number, word: string) => `${count} ${word}${count === 1 ? "" : "s"}`

/** How elements are counted where one may be a scene. */
export function countedClips(elements: readonly { tag: string }[]): string {
  const isScenes = elements.length > 0 && elements.every(({ tag }) => tag === "scene")
  return counted(elements.length, isScenes ? "scene" : "clip")
}
