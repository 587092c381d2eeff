/*
 * Generates a project of a wanted size on disk: 39 files that each export a component, and an
 * index.tsx that imports them all and starts them at 1, 2, 3 and so on. The number of elements is
 * first turned into a share of clips for each file, then into source text. The folder has to exist
 * already, since only files are written.
 */
import { writeFile } from "node:fs/promises"
import { join } from "node:path"

const PARTS = 39

/** Writes a project of 40 files. Each part holds its share: boxes with a fill, and titles that follow the clock. */
export async function writeLongProject(root: string, elements: number): Promise<void> {
  const parts = Array.from({ length: PARTS }, (_, index) => index + 1)
  // Stage, scene and one group for each part come off first, and a clip is three elements: rect,
  // paint and text. The share may be a fraction.
  const clips = (elements - 2 - PARTS) / PARTS / 3
  for (const part of parts) {
    // Rounding the running totals spreads the remainder over the parts. With 1,000 elements the
    // share is 8.2: parts 1 to 5 get 8 clips, and part 6 gets 49 - 40 = 9.
    const count = Math.floor(part * clips) - Math.floor((part - 1) * clips)
    const lines = Array.from({ length: count }, (_, index) => clip(index + 1)).join("\n")
    await writeFile(
      join(root, `part-${part}.tsx`),
      `import { useTicker } from "@pelmor/jsx"

export function Part${part}(props: { at: number }) {
  const { time } = useTicker()
  return (
    <group name="Part ${part}" start={props.at}>
${lines}
    </group>
  )
}
`,
    )
  }
  await writeFile(
    join(root, "index.tsx"),
    `${parts.map((part) => `import { Part${part} } from "./part-${part}"`).join("\n")}

export default function Project() {
  return (
    <stage>
      <scene name="Main" width={1920} height={1080} active>
${parts.map((part) => `        <Part${part} at={${part}} />`).join("\n")}
      </scene>
    </stage>
  )
}
`,
  )
}

function clip(index: number): string {
  return `      <rect x={${index * 10}} y={${index * 5}} width={320} height={180} start={${index}} end={${index + 5}}>
        <solidPaint color="#3a7bd5" />
      </rect>
      <text x={120} y={${index * 20}} fontSize={48} opacity={time() > ${index} ? 1 : 0.5}>Title ${index}</text>`
}
