// Builds everything that runs: the main process, the `pelmor` command, the window bridge, and the pages.
// `node build.mjs --watch` builds again on each change; `--release <folder>` builds for a package.
import { copyFile, link, mkdir, readdir, rename, rm, stat } from "node:fs/promises"
import { parseArgs } from "node:util"
import * as esbuild from "esbuild"
import { page, pageFile } from "./scripts/page-build.mjs"

const { watch, release } = parseArgs({ options: { watch: { type: "boolean" }, release: { type: "string" } } }).values
/** A build lands whole: an app that starts meanwhile never finds half of one. */
const out = release ?? (watch ? "dist" : `dist-${process.pid}`)

/** What a release keeps of its makers' environment, and others read from their own: addresses, and names of its own. */
const MAKERS = [
  "UPDATE_URL",
  "SITE_URL",
  "REPORTS_URL",
  "SUPPORT_EMAIL",
  "CONTACT_URL",
  "SKILLS_URL",
  "YOUTUBE_CLIENT_ID",
  "YOUTUBE_CLIENT_SECRET",
]
const makers = Object.fromEntries(
  MAKERS.map((name) => [name, release && process.env[`PELMOR_${name}`]]).filter(([, value]) => value),
)

const shared = {
  bundle: true,
  sourcemap: "linked",
  logLevel: "warning",
  target: "es2023",
  define: { MAKERS: JSON.stringify(makers) },
}

const targets = [
  {
    ...shared,
    platform: "node",
    format: "esm",
    packages: "external",
    // Node.js reads the whole map of each script that it loads, and needs only its places.
    sourcesContent: false,
    splitting: true,
    entryPoints: {
      main: "src/main/index.ts",
      "compiler-thread": "src/main/compiler/thread.ts",
      "unbzip-thread": "src/main/archives/unbzip-thread.ts",
      "listen-thread": "src/main/export/mix/listen-thread.ts",
      "model-process": "src/main/model-process/process.ts",
      lifeline: "src/main/processes/lifeline.ts",
    },
    outdir: out,
  },
  // With all its packages, since agents wait for it to start and it runs on while the app is built anew. Only what is
  // native is loaded from its own place, by who writes a file.
  {
    ...shared,
    platform: "node",
    format: "esm",
    external: ["fs-native-extensions"],
    entryPoints: ["src/cli/pelmor.ts"],
    outfile: `${out}/pelmor.js`,
  },
  { ...page, format: "iife", entryPoints: ["src/preload/preload.ts"], outfile: `${out}/preload.js` },
  { ...page, format: "iife", entryPoints: ["src/sandbox/composition.ts"], outfile: `${out}/sandbox/composition.js` },
  {
    ...page,
    format: "esm",
    splitting: true,
    entryPoints: ["src/renderer/first.ts", "src/renderer/index.tsx"],
    entryNames: "[name]-[hash]",
    outdir: `${out}/renderer`,
    metafile: true,
    plugins: [...page.plugins, pageFile(`${out}/renderer`)],
  },
  // Threads load their scripts by address.
  {
    ...page,
    format: "iife",
    entryPoints: ["src/renderer/host/media/exact/film/film-worker.ts"],
    outfile: `${out}/renderer/film-worker.js`,
  },
  {
    ...page,
    format: "iife",
    entryPoints: ["src/renderer/host/media/exact/pixels/grade-worker.ts"],
    outfile: `${out}/renderer/grade-worker.js`,
  },
  {
    ...page,
    format: "iife",
    entryPoints: ["src/renderer/worker/export/frame-worker.ts"],
    outfile: `${out}/renderer/frame-worker.js`,
  },
  {
    ...page,
    format: "esm",
    conditions: [...page.conditions, "onnxruntime-web-use-extern-wasm"],
    entryPoints: ["src/renderer/worker/segmentation/model/sam-thread.ts"],
    outfile: `${out}/renderer/sam-thread.js`,
  },
  {
    ...page,
    format: "iife",
    entryPoints: ["src/renderer/editor/panels/scopes/counting-worker.ts"],
    outfile: `${out}/renderer/scopes-worker.js`,
  },
  {
    ...page,
    format: "esm",
    entryPoints: ["src/renderer/host/sound/meters/processor.ts"],
    outfile: `${out}/renderer/meter-processor.js`,
  },
]

/** The packages of the app's own fonts, each with the faces that src/shared/fonts/bundled-fonts.ts names. */
const fonts = {
  "@fontsource-variable/inter": /-wght-/,
  "@fontsource-variable/montserrat": /-wght-/,
  "@fontsource-variable/figtree": /-wght-/,
  "@fontsource/rubik": /-900-normal/,
}

await mkdir(`${out}/renderer/assets`, { recursive: true })
for (const [name, faces] of Object.entries(fonts)) {
  const folder = `node_modules/${name}/files`
  for (const file of await readdir(folder)) {
    if (file.endsWith(".woff2") && faces.test(file))
      await copyFile(`${folder}/${file}`, `${out}/renderer/assets/${file}`)
  }
}
// Loaded as it is by the runtime of an agent program.
await copyFile("src/main/harness/drivers/opencode/hide-settings.cjs", `${out}/hide-settings.cjs`)
// Loaded as it is by the first Lottie animation.
for (const file of ["canvaskit.js", "canvaskit.wasm"]) {
  await copyFile(`node_modules/canvaskit-wasm/bin/full/${file}`, `${out}/renderer/assets/${file}`)
}
// The runtime of the models in pages, with the script of its own threads.
for (const file of ["ort-wasm-simd-threaded.asyncify.mjs", "ort-wasm-simd-threaded.asyncify.wasm"]) {
  await copyFile(`node_modules/onnxruntime-web/dist/${file}`, `${out}/renderer/assets/${file}`)
}
if (watch) {
  for (const target of targets) await (await esbuild.context(target)).watch()
} else if (release) {
  await Promise.all(targets.map((target) => esbuild.build(target)))
} else {
  await Promise.all(targets.map((target) => esbuild.build(target)))
  await keepLateParts("dist", out)
  // The old build goes in one step: an agent may start the command at any moment.
  await rename("dist", `${out}-old`).catch(() => {})
  await rename(out, "dist")
  await rm(`${out}-old`, { recursive: true, force: true })
}

/** A running app loads some parts of its build late: for a day they stay beside those of newer builds. */
async function keepLateParts(old, next) {
  for (const folder of [".", "renderer"]) {
    const files = await readdir(`${old}/${folder}`).catch(() => [])
    for (const file of files.filter((name) => /-[A-Z0-9]{8}\.js$/.test(name))) {
      const path = `${old}/${folder}/${file}`
      const { mtimeMs } = await stat(path)
      if (Date.now() - mtimeMs < 86_400_000) await link(path, `${next}/${folder}/${file}`).catch(() => {})
    }
  }
}
