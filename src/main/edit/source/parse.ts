import { randomInt } from "node:crypto"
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

/** A fresh element id: six digits and lower-case letters. */
export function newId(): string {
  return randomInt(36 ** 6)
    .toString(36)
    .padStart(6, "0")
}
