import { existsSync, statSync } from "node:fs"
import { readFile } from "node:fs/promises"
import { dirname, isAbsolute, join } from "node:path"
import { ifUnreadable } from "../../files/if-missing"
import { type HostEnv, which } from "../../programs/host-env"
import { packageFolder } from "../folder-rule/host-folders"
import { isWithin, realPath } from "../folder-rule/paths"
import type { Belongings } from "./belongings"

// What an agent program is set up with, by the person's environment and its own settings, and so needs in its cage.

export interface Program {
  bin: string
  args: readonly string[]
  cwd: string
  env: Record<string, string>
}

/** Of the environment what every program knows. What is the person's desktop leads nowhere in the cage. */
const COMMON =
  /^(PATH|LANG|LANGUAGE|LC_.*|TERM|COLORTERM|TZ|USER|LOGNAME|(https?|no|all)_proxy|SSL_CERT_.*|NODE_EXTRA_CA_CERTS|GIT_CONFIG_.*|PELMOR_.*)$/i
const PATH_IN_TEXT = /(?<=["'\s=])\/[^"'\s,]+/g
const LOCAL_SERVICE = /(?:localhost|127\.0\.0\.1|\[::1\]):(\d{2,5})/g

export interface Setup {
  env: Record<string, string>
  /** Files that settings and variables name, such as the script of a server. */
  files: string[]
  /** The ports of services on this machine that it uses, the app's among them. */
  ports: string[]
}

export async function setupOf({ env, args }: Program, { env: own, read, copied }: Belongings): Promise<Setup> {
  const [written, noted] = await Promise.all([textsOf(read), textsOf(copied?.slice(0, 1) ?? [])])
  const settings = `${written}\n${noted}`
  const isNamed = (name: string) => /^\w{4,}$/.test(name) && new RegExp(`\\b${name}\\b`).test(settings)
  const given = Object.entries(env).filter(([name]) => COMMON.test(name) || own.test(name) || isNamed(name))
  const values = given.map(([, value]) => value)
  const said = [settings, ...values, ...args].join("\n")
  return {
    env: Object.fromEntries(given),
    files: [...values.filter(isAbsolute), ...(written.match(PATH_IN_TEXT) ?? [])].filter(isFile),
    ports: [...new Set(Array.from(said.matchAll(LOCAL_SERVICE), ([, port]) => port!))],
  }
}

async function textsOf(files: readonly string[]): Promise<string> {
  const texts = files.filter(isFile).map((file) => readFile(file, "utf8").catch(ifUnreadable("")))
  return (await Promise.all(texts)).join("\n")
}

const isFile = (path: string) => existsSync(path) && !statSync(path).isDirectory()

/** What the program and its runtime need beside themselves, wherever a version manager has put them. */
export async function programFiles(bin: string, host: HostEnv, home: string): Promise<string[]> {
  const file = await realPath(bin)
  const folder = packageFolder(file)
  const program = isWithin(folder, home) ? file : folder
  const node = await which("node", host)
  if (!node) return [program]
  const runtime = await realPath(node)
  return [program, runtime, join(dirname(dirname(runtime)), "lib/node_modules")]
}
