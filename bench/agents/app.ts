/*
 * Launches the app on a free port, opens the film in it through an MCP tool call, and hands back
 * what a trial needs to reach it. A restart replaces `app`, so later calls and the final stop go
 * to the new one.
 */
import { readMcpToken } from "../../src/main/endpoint/token"
import { freePort, launchApp } from "../apps/running-app"

/** A hidden Pelmor with a film in this folder. */
export async function startApp(profile: string, film: string) {
  // Picked once: the restarted app gets the same port, so the address already handed out still
  // holds.
  const place = { home: profile, profile, port: await freePort() }
  let app = launchApp(place)

  const call = async (name: string, args: object) => {
    const client = await app.connect()
    const result = await client.callTool({ name, arguments: { ...args } })
    await client.close()
    return result.structuredContent as Record<string, unknown>
  }
  const openFilm = async () => String((await call("open", { dir: film })).id)

  const projectId = await openFilm()
  return {
    url: app.url,
    projectId,
    token: readMcpToken(profile)!,
    stop: () => app.stop(),
    restart: async () => {
      await app.stop()
      app = launchApp(place)
      await openFilm()
    },
    compiles: async () => !(await call("context", { projectId })).compileError,
  }
}
