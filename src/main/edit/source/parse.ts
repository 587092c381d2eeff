import { parseSync, type types as t } from "@babel/core"

/** Parses a composition source the one way that the compiler and the edits agree on. The file is for the messages. */
export function parseFile(text: string, file: string): t.File {
  return parseSync(text, {
    filename: file,
    configFile: false,
    babelrc: false,
    browserslistConfigFile: false,
    highlightCode: false,
    sourceType: "module",
    parserOpts: { plugins: ["jsx", "typescript"] },
  }) as t.File
}
