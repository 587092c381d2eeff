import { fork } from "node:child_process"
import type { Socket } from "node:net"
import { quickEnv } from "../programs/host-env"
import { LIFELINE } from "./work"
import type { Listener, Running } from "./work-process"

/** Runs a built script in a child process; it does its work through `serve`, and never outlives the app. */
export function runProcess(script: string, listener: Listener): Running {
  const child = fork(script, [], {
    serialization: "advanced",
    stdio: ["ignore", "inherit", "inherit", "ipc", "pipe"],
    env: quickEnv().env,
    execArgv: [],
  })
  const lifeline = child.stdio[LIFELINE] as Socket
  lifeline.on("error", () => {})
  child.on("message", listener.reply)
  child.on("error", (error) => listener.ended(error.message))
  child.on("exit", (code, signal) => listener.ended(String(code ?? signal)))
  const hold = (isAwaited: boolean) => {
    for (const held of [child, child.channel, lifeline]) isAwaited ? held?.ref() : held?.unref()
  }
  hold(false)
  return {
    // One that has just ended is told of by its exit.
    post: (request) => child.send(request, () => {}),
    kill: () => void child.kill("SIGKILL"),
    hold,
  }
}
