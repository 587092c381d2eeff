// Where agents find the endpoint. The app listens here and the `pelmor` command calls here, each by its own environment.

import { appEnv } from "../../shared/env"

/** The only interface listened on: nothing outside this machine reaches the endpoint. */
export const LOOPBACK = "127.0.0.1"
export const MCP_PATH = "/mcp"
export const MCP_PORT = portFrom(appEnv("MCP_PORT")) ?? 3290

export const mcpUrl = () => `http://${LOOPBACK}:${MCP_PORT}${MCP_PATH}`

function portFrom(text: string | undefined): number | undefined {
  const port = Number(text)
  return Number.isInteger(port) && port > 0 && port < 65536 ? port : undefined
}
