import { spawn } from "node:child_process"
import { rename, rm } from "node:fs/promises"
import { join } from "node:path"
import { sumOf } from "../files/content/sums"
import { ifUnreadable } from "../files/if-missing"
import { makeFolder } from "../files/paths"
import { receive } from "../files/writing/receive"
import { hostEnv, quickEnv, which } from "../programs/host-env"
import { runToEnd } from "../programs/run-program"
import { addressOf, newerRelease, type ReadAddress, type ReleaseFile } from "./feed"
import type { Installer } from "./updates"

/** Somebody has to come and type a password. */
const INSTALLED_WITHIN_MS = 15 * 60_000
/** What asks for the password ended without one. */
const REFUSED = 126
const NOBODY_ASKS = 127

/**
 * What runs with the person's password. The package waits where every program of theirs can write, so it is compared once
 * more where only the system can: the file, and its sum in hexadecimal digits.
 */
const INSTALL_CHECKED = `set -e
place=$(mktemp -d)
trap 'rm -rf "$place"' EXIT
chmod 755 "$place"
cp -- "$1" "$place/pelmor.deb"
if ! echo "$2  $place/pelmor.deb" | sha512sum --check --status; then
  echo "The package is not the one that was downloaded." >&2
  exit 1
fi
apt-get install --yes --quiet "$place/pelmor.deb"`

/** What asks for the password answers only to a program that is still there, and the app isn't. */
const INSTALL_LATER = `pkexec sh -c "$1" sh "$2" "$3" && rm -rf "$4"`

interface DebianInstallerOptions {
  feed: string
  current: string
  arch: string
  /** Where packages wait until they are installed. */
  folder: string
  read: ReadAddress
  /** Quits the app and starts it again. */
  restart: () => void
}

/** Keeps an installed Debian package up to date. */
export function debianInstaller({ feed, current, arch, folder, read, restart }: DebianInstallerOptions): Installer {
  let found: ReleaseFile | undefined
  const file = join(folder, "pelmor.deb")
  return {
    async check() {
      const description = arch === "x64" ? "latest-linux.yml" : `latest-linux-${arch}.yml`
      const release = await newerRelease(feed, description, current, read)
      found = release?.files.find(({ url }) => url.endsWith(".deb"))
      return found && release?.version
    },

    async download(progress) {
      // It may wait here since an earlier try to install it.
      const waiting = await sumOf(file, { algorithm: "sha512" }).catch(ifUnreadable(undefined))
      if (found!.sha512 && waiting === inDigits(found!.sha512)) return
      await rm(folder, { recursive: true, force: true })
      await makeFolder(folder)
      await downloadChecked(addressOf(feed, found!), found!, `${file}.part`, progress)
      await rename(`${file}.part`, file)
    },

    async install() {
      const sum = inDigits(found!.sha512!)
      const host = await hostEnv()
      const pkexec = await which("pkexec", host)
      const { code, output } = pkexec
        ? await runToEnd(pkexec, ["sh", "-c", INSTALL_CHECKED, "sh", file, sum], host, INSTALLED_WITHIN_MS)
        : { code: NOBODY_ASKS, output: "" }
      if (code === REFUSED) throw new Error("No password was given.")
      if (code === NOBODY_ASKS) {
        throw new Error(`Nothing here asks for a password. In a terminal, "sudo apt-get install ${file}" installs it.`)
      }
      if (code !== 0) throw new Error(output.trim().split("\n").at(-1) || "The package manager gave no reason.")
      await rm(folder, { recursive: true, force: true })
      restart()
    },

    installAtEnd() {
      const args = ["-c", INSTALL_LATER, "sh", INSTALL_CHECKED, file, inDigits(found!.sha512!), folder]
      const { env } = quickEnv()
      spawn("sh", args, { env, detached: true, stdio: "ignore" })
        .on("error", () => {})
        .unref()
    },
  }
}

const inDigits = (sha512: string) => Buffer.from(sha512, "base64").toString("hex")

/** What doesn't match its sum never lies where it could be installed. */
async function downloadChecked(
  address: string,
  { sha512, size }: ReleaseFile,
  path: string,
  progress: (percent: number) => void,
): Promise<void> {
  const answer = await fetch(address)
  if (!answer.ok || !answer.body) throw new Error(`${address} answered with HTTP ${answer.status}`)
  const total = size ?? Number(answer.headers.get("content-length"))
  const onBytes = (received: number) => progress((received / total) * 100)
  const { sum } = await receive(answer.body, path, { most: total, algorithm: "sha512", onBytes })
  if (!sha512 || sum !== inDigits(sha512)) throw new Error(`${address} doesn't match the feed's checksum`)
}
