import { defineConfig } from "vitest/config"
import { ELEMENT_PROPS } from "./scripts/element-props.mjs"

/** What windows run: in the framework's other build, which is for servers, memos and effects do nothing. */
const forWindows = ["", "/web", "/store"].map((part) => ({
  find: new RegExp(`^solid-js${part}$`),
  replacement: `${import.meta.dirname}/node_modules/solid-js${part}/dist/${part === "" ? "solid" : part.slice(1)}.js`,
}))

/** Only a real page draws views. Where there is none, a room can be imported that names some. */
const noViews = {
  name: "no-views",
  enforce: "pre",
  transform(source: string, path: string) {
    if (!path.endsWith(".tsx")) return undefined
    const names = [...source.matchAll(/^export (?:function|const) (\w+)/gm)].map(([, name]) => name)
    return names.map((name) => `export const ${name} = () => {}`).join("\n")
  },
} as const

export default defineConfig({
  plugins: [noViews],
  define: { ELEMENT_PROPS },
  resolve: { alias: forWindows },
  test: {
    include: ["src/**/*.test.ts"],
    globalSetup: "vitest.global.ts",
    setupFiles: "vitest.setup.ts",
    // Otherwise its parts would meet the build for servers when they import each other.
    server: { deps: { inline: [/solid-js/] } },
    // These limits only end what hangs. Where a test waits, it waits for what happens, and a busy machine takes its time.
    testTimeout: 300_000,
    hookTimeout: 300_000,
    expect: { poll: { timeout: 60_000 } },
    // A busy machine can spoil one try. `check` names what needed another, since that may as well be the app's own race.
    retry: 2,
    // One line for each file that passes.
    slowTestThreshold: 60_000,
    silent: "passed-only",
  },
})
