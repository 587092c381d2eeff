// Names each test that passed only at another try, with its first error, by the reports in a run's folder.
import { readdirSync, readFileSync } from "node:fs"
import { join, relative } from "node:path"

const folder = process.argv[2]

/** By the test's name: why it failed first, and whether it passed at last. */
const troubled = new Map()
for (const report of readdirSync(folder).sort()) {
  const { testResults } = JSON.parse(readFileSync(join(folder, report), "utf8"))
  for (const { name, status, message, assertionResults } of testResults) {
    const file = relative(".", name)
    const itself = { fullName: "as a whole", status, failureMessages: message ? [message] : [] }
    for (const { fullName, status, failureMessages } of [itself, ...assertionResults]) {
      const test = `${file} > ${fullName}`
      const error = troubled.get(test)?.error ?? failureMessages[0]
      if (error) troubled.set(test, { error, hasPassed: status === "passed" })
    }
  }
}

const passed = [...troubled].filter(([, { hasPassed }]) => hasPassed)
if (passed.length > 0) console.log("\nPassed only at another try. There is a race in each, of the app or of the test:")
for (const [test, { error }] of passed) {
  const place = /\bsrc\/[^\s()]+:\d+/.exec(error.split("\n").slice(1).join("\n"))
  console.log(`  ${test}\n    ${error.split("\n")[0]}${place ? ` (${place[0]})` : ""}`)
}
