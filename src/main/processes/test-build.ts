import { mkdtemp, rm } from "node:fs/promises"
import { join, resolve } from "node:path"
import { pathToFileURL } from "node:url"
import * as esbuild from "esbuild"

/** Builds scripts for tests as the app's are, since threads and child processes run no sources. Call it in `beforeAll`. */
export async function buildScripts(entryPoints: Record<string, string>) {
  const folder = await mkdtemp(resolve("node_modules", ".pelmor-scripts-"))
  await esbuild.build({
    entryPoints: { ...entryPoints, lifeline: "src/main/processes/lifeline.ts" },
    outdir: folder,
    bundle: true,
    platform: "node",
    format: "esm",
    packages: "external",
    target: "es2023",
  })
  await esbuild.stop()
  return {
    path: (name: string) => join(folder, `${name}.js`),
    load: (name: string) => import(pathToFileURL(join(folder, `${name}.js`)).href),
    remove: () => rm(folder, { recursive: true, force: true }),
  }
}
