// How scripts for the app's pages are bundled.
import { readFile, writeFile } from "node:fs/promises"
import { basename } from "node:path"
import { transformAsync } from "@babel/core"
import { ELEMENT_PROPS } from "./element-props.mjs"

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
  minify: true,
  sourcemap: "linked",
  logLevel: "warning",
  target: "es2023",
  platform: "browser",
  plugins: [screens],
  conditions: ["browser"],
  define: { ELEMENT_PROPS: JSON.stringify(ELEMENT_PROPS) },
  // The classes of a module are its own view's.
  loader: { ".module.css": "local-css", ".ttf": "file" },
}

/**
 * Writes the page's own file. It names the scripts by what they hold, as they are called after that, and also all that the
 * first of them needs, and the icons: the browser fetches them at once.
 */
export const pageFile = (folder) => ({
  name: "page-file",
  setup(build) {
    build.onEnd(async ({ metafile }) => {
      if (!metafile) return
      const built = Object.entries(metafile.outputs)
      const scriptOf = (entry) => built.find(([, { entryPoint }]) => entryPoint === `src/renderer/${entry}`)
      const [[first], [index, { imports, cssBundle }]] = [scriptOf("first.ts"), scriptOf("index.tsx")]
      const needed = imports.filter(({ kind }) => kind === "import-statement").map(({ path }) => basename(path))
      const links = needed.map((file) => `<link rel="modulepreload" href="${file}">`)
      const [, icons] = /url\("\.\/(codicon-[^"]+)"\)/.exec(await readFile(cssBundle, "utf8"))
      links.push(`<link rel="preload" href="${icons}" as="font" type="font/ttf" crossorigin>`)
      let html = await readFile("src/renderer/index.html", "utf8")
      for (const [name, path] of Object.entries({ "first.js": first, "index.js": index, "index.css": cssBundle })) {
        html = html.replace(`"${name}"`, `"${basename(path)}"`)
      }
      await writeFile(`${folder}/index.html`, html.replace("</head>", `${links.join("")}</head>`))
    })
  },
})
