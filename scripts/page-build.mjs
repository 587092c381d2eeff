// How scripts for the app's pages are bundled.
import { readFile } from "node:fs/promises"
import { transformAsync } from "@babel/core"

/** Turns the elements of the app's own screens into fine-grained DOM updates. */
const screens = {
  name: "screens",
  setup(build) {
    build.onLoad({ filter: /\.tsx$/ }, async ({ path }) => {
      const { code } = await transformAsync(await readFile(path, "utf8"), {
        filename: path,
        configFile: false,
        babelrc: false,
        sourceMaps: "inline",
        presets: ["@babel/preset-typescript", "babel-preset-solid"],
      })
      return { contents: code, loader: "js" }
    })
  },
}

export const page = {
  bundle: true,
  sourcemap: "linked",
  logLevel: "warning",
  target: "es2023",
  platform: "browser",
  plugins: [screens],
  conditions: ["browser"],
  // The classes of a module are its own view's.
  loader: { ".module.css": "local-css", ".ttf": "file" },
}
