import { type PluginObj, types as t } from "@babel/core"
import { HOST_MODULES } from "../../../shared/source/tags"

const [HOST] = HOST_MODULES

/**
 * Takes everything from the host module at once. The bundler would write out the module with each use of an import,
 * which makes a composition a third longer.
 */
export const hostImportPlugin: PluginObj = {
  name: "pelmor-host-import",
  visitor: {
    Program: {
      exit({ node: program }) {
        const imports = program.body.filter(isHostImport)
        if (imports.length === 0) return
        const names = imports.flatMap(({ specifiers }) =>
          (specifiers as t.ImportSpecifier[]).map(({ imported, local }) => t.objectProperty(imported, local)),
        )
        const module = t.callExpression(t.identifier("require"), [t.stringLiteral(HOST)])
        program.body = [
          t.variableDeclaration("const", [t.variableDeclarator(t.objectPattern(names), module)]),
          ...program.body.filter((statement) => !isHostImport(statement)),
        ]
      },
    },
  },
}

function isHostImport(statement: t.Statement): statement is t.ImportDeclaration {
  return (
    statement.type === "ImportDeclaration" &&
    statement.source.value === HOST &&
    statement.specifiers.every(({ type }) => type === "ImportSpecifier")
  )
}
