// The files of a project that nobody has touched yet.

export interface Frame {
  width: number
  height: number
  /** Without a rate the scene follows its footage. */
  fps?: number
}

/** The monitor's first view: a transform from the stage to the screen that shows the whole frame. */
const LANDSCAPE_VIEW = "[0.3, 0, 0, 0.3, 85, 150]"
/**
 * At a scale of 0.25 a frame of 1080 by 1920 takes 270 by 480 on the screen, where the landscape
 * scale of 0.3 would make it 576 high.
 */
const PORTRAIT_VIEW = "[0.25, 0, 0, 0.25, 235, 70]"

/** What a folder without a composition gets when it is opened as a project. */
export const STARTER = composition("", 'width={1920} height={1080} fill="black" active')

/**
 * The numbers go into the source as they come, so the caller has to round and check them first. A
 * square frame counts as landscape, since its height is not greater than its width.
 */
export function starterFor({ width, height, fps }: Frame): string {
  const camera = ` camera={${height > width ? PORTRAIT_VIEW : LANDSCAPE_VIEW}}`
  // Compared with undefined and not by truth, so a rate of 0 would be written out and not quietly
  // left off.
  const rate = fps === undefined ? "" : ` fps={${fps}}`
  return composition(camera, `width={${width}} height={${height}}${rate} fill="black" active`)
}

/**
 * It has to stay a function declaration: STARTER calls it while the module loads, before this line
 * is reached, and a const would throw there.
 */
function composition(camera: string, scene: string): string {
  return `export default function Project() {
  return (
    <stage background="#161616"${camera}>
      <scene name="Main" ${scene} />
    </stage>
  )
}
`
}

/**
 * For editors only, as noEmit shows. The paths lead the JSX import source to declarations inside
 * the project's own .pelmor folder, so no package has to be installed for the types.
 */
export const TSCONFIG = {
  compilerOptions: {
    target: "ES2022",
    lib: ["ES2022", "DOM"],
    module: "ESNext",
    moduleResolution: "bundler",
    jsx: "preserve",
    jsxImportSource: "@pelmor/jsx",
    paths: { "@pelmor/jsx": ["./.pelmor/jsx/index.d.ts"], "@pelmor/jsx/*": ["./.pelmor/jsx/*"] },
    strict: true,
    noEmit: true,
    skipLibCheck: true,
  },
  include: ["**/*.ts", "**/*.tsx"],
}

/**
 * The .dstmp- pattern covers half-made copies, such as .dstmp-copy.1-1. Leaving out .pelmor/ also
 * keeps the saved versions and their footage out of git.
 */
export const GITIGNORE = ["node_modules/", "cache/", ".pelmor/", ".opencode/", ".dstmp-*", ""].join("\n")

export const EMPTY_MANIFEST = `# Asset library. Edited by the app; hand edits are read on the next load.
version: 1
folders: []
assets: []
`

export function readme(name: string, docsDir: string): string {
  return `# ${name}

A Pelmor project. The source is the document, in both directions: save a file and the composition is compiled and shown again; change something in the app and it comes back as props on the element that made it.

- \`index.tsx\` is the composition. \`<stage>\` is the root; each cut is a \`<scene>\`, and the scene's children sit on its timeline. One scene is marked \`active\`.
- Clips written in the scene itself can be moved and cut by hand on the timeline. To split a long film into components, write a \`<group>\` in the scene for each passage and let a component fill it.
- Positions and sizes are plain pixels. There is no layout pass and there are no style sheets.
- \`start\` and \`end\` place a clip, \`sourceIn\` and \`sourceOut\` trim its media. Times are seconds, frames at 30 per second (\`"45f"\`) or \`"MM:SS"\`.
- \`src\` takes a library path (a path under \`assets/\`), an absolute path or a URL. Bring media in with symbolic links under \`assets/\`.
- The Versions panel, or the \`versions\` tool, saves and restores the project. Its history is in \`.pelmor/versions/\` and its footage in \`.pelmor/media/\`: delete neither. Only \`.pelmor/cache/\` is disposable.
- Solid's \`<For>\` and \`<Show>\`, signals and \`useTicker()\` all work.
- Types are removed when the project compiles, and never checked. The \`check\` tool finds what is wrong with a scene.

The full element reference ships with the app: ${docsDir}
`
}
