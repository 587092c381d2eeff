import { spawn } from "node:child_process"
import { Leash } from "./leash"

// An app that is killed while a program of its own runs.
const { env } = new Leash()
spawn("sh", ["-c", process.argv[2]!], { env: { ...process.env, ...env }, stdio: ["ignore", "inherit", "ignore"] })
setInterval(() => {}, 1000)
