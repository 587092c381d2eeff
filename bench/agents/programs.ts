import { resolve } from "node:path"
import type { HarnessId } from "../../src/shared/chat/transcript"
import type { Block } from "./scripted-model"

// What makes each real agent program talk to the scripted model, and how a model calls its tools.

export interface Program {
  package: string
  env?(model: string): Record<string, string>
  /** Written under the program's home. */
  files?(model: string): Record<string, string>
  write(path: string, content: string): Block
  read(path: string): Block
  run(command: string): Block
  /** The same for a command that asks to leave the program's own sandbox, where it has one. */
  beyond?(command: string): Block
  /** Asks the person, where the program can. */
  ask?(question: string, options: string[]): Block
  /** Loads a skill, where the program has its own way. */
  skill?(name: string): Block
  /** A tool of Pelmor's. */
  pelmor(tool: string, input: object): Block
}

export const programs: Partial<Record<HarnessId, Program>> = {
  claude: {
    package: "@anthropic-ai/claude-code",
    env: (url) => ({ ANTHROPIC_BASE_URL: url, ANTHROPIC_API_KEY: "made-up" }),
    write: (file_path, content) => ({ tool: "Write", input: { file_path, content } }),
    read: (file_path) => ({ tool: "Read", input: { file_path } }),
    run: (command) => ({ tool: "Bash", input: { command, description: "Say hello" } }),
    ask: (question, labels) => {
      const options = labels.map((label) => ({ label, description: label }))
      return {
        tool: "AskUserQuestion",
        input: { questions: [{ question, header: "Colour", options, multiSelect: false }] },
      }
    },
    skill: (skill) => ({ tool: "Skill", input: { skill } }),
    pelmor: (tool, input) => ({ tool: `mcp__pelmor__${tool}`, input }),
  },
  codex: {
    package: "@openai/codex",
    // Others than the models that it knows get no tool to edit files. As with most people, it is connected to Pelmor.
    files: (url) => ({
      ".codex/config.toml": `model = "gpt-5.5"
model_provider = "scripted"
[model_providers.scripted]
name = "scripted"
base_url = "${url}/v1"
wire_api = "responses"
[mcp_servers.pelmor]
command = "${process.execPath}"
args = ["${resolve("dist/pelmor.js")}", "mcp"]
`,
    }),
    write: (path, content) => ({
      tool: "apply_patch",
      input: `*** Begin Patch\n*** Add File: ${path}\n${content.replace(/^/gm, "+")}\n*** End Patch\n`,
    }),
    read: (path) => ({ tool: "exec_command", input: { cmd: `cat '${path}'` } }),
    run: (cmd) => ({ tool: "exec_command", input: { cmd } }),
    beyond: (cmd) => ({
      tool: "exec_command",
      input: { cmd, sandbox_permissions: "require_escalated", justification: "May I?" },
    }),
    ask: (question, labels) => {
      const options = labels.map((label) => ({ label, description: label }))
      return {
        tool: "request_user_input",
        input: { questions: [{ id: "colour", header: "Colour", question, options }] },
      }
    },
    pelmor: (tool, input) => ({ tool, from: "mcp__pelmor", input }),
  },
  opencode: {
    package: "opencode-ai",
    files: (url) => ({
      ".config/opencode/opencode.json": JSON.stringify({
        model: "scripted/one",
        small_model: "scripted/one",
        provider: {
          scripted: {
            npm: "@ai-sdk/anthropic",
            options: { baseURL: `${url}/v1`, apiKey: "made-up" },
            models: { one: { name: "One" }, two: { name: "Two" } },
          },
        },
      }),
    }),
    write: (filePath, content) => ({ tool: "write", input: { filePath, content } }),
    read: (filePath) => ({ tool: "read", input: { filePath } }),
    run: (command) => ({ tool: "bash", input: { command, description: "Say hello" } }),
    pelmor: (tool, input) => ({ tool: `pelmor_${tool}`, input }),
  },
  gemini: {
    package: "@google/gemini-cli",
    env: (url) => ({ GEMINI_API_KEY: "made-up", GOOGLE_GEMINI_BASE_URL: url }),
    write: (file_path, content) => ({ tool: "write_file", input: { file_path, content } }),
    read: (file_path) => ({ tool: "read_file", input: { file_path } }),
    run: (command) => ({ tool: "run_shell_command", input: { command, description: "Say hello" } }),
    pelmor: (tool, input) => ({ tool: `mcp_pelmor_${tool}`, input }),
  },
}
