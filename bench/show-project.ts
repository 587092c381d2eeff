// Compiles a project, runs it in a browser and prints its tree, then moves the clock and prints what changed:
// `node bench/run.mjs show-project [folder] [seconds]`. Without a folder it shows a sample.
import { compileProject } from "../src/main/compiler/compile"
import { copySample, startTestHost } from "../src/renderer/host/test-host/open"

const [folder = await copySample(), seconds = "5"] = process.argv.slice(3)
const compiled = await compileProject(folder, {})
console.log(
  `Compiled ${compiled.files.join(", ")} in ${compiled.ms} ms; new ids in ${compiled.stamped.join(", ") || "no file"}`,
)

const { page, close } = await startTestHost()
try {
  const [before, after] = await page.evaluate(
    async (info, time) => {
      const mount = await host.runProject(info)
      const before = host.outline(mount)
      mount.host.setTime(time)
      await mount.sync()
      return [before, host.outline(mount)]
    },
    compiled,
    Number(seconds),
  )
  console.log(before!.join("\n"))
  console.log(`\nAt ${seconds} s:`)
  for (const line of before!) if (!after!.includes(line)) console.log(`- ${line}`)
  for (const line of after!) if (!before!.includes(line)) console.log(`+ ${line}`)
} catch (error) {
  console.error((error as Error).message)
} finally {
  await close()
}
