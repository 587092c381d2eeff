import type { Desktop } from "./desktop"
import { type Command, run } from "./programs"
import { windowsProxy } from "./proxy"

export const windows: Desktop = {
  async pick({ filters, ...question }) {
    const choices = filters.map(({ name, extensions }) => `${name}|${extensions.map((e) => `*.${e}`).join(";")}`)
    const answer = await script(ASK, { ...question, filter: choices.join("|") })
    return answer ? answer.split("\n") : []
  },

  telling: (text) => [command(TELL, { text })],

  async open(target) {
    await script("[void][Diagnostics.Process]::Start($asked.target)", { target })
  },

  async reveal(path) {
    // No path holds a quotation mark here.
    await script(`[void][Diagnostics.Process]::Start('explorer.exe', '/select,"' + $asked.path + '"')`, { path })
  },

  async trash(path) {
    await script(TRASH, { path })
  },

  async proxy() {
    return windowsProxy(await script(PROXY, {}))
  },
}

function script(text: string, asked: object): Promise<string> {
  const { program, args, env } = command(text, asked)
  return run(program, args, env)
}

/** Runs a PowerShell script; what it works on is `$asked`, never its text. */
function command(text: string, asked: object): Command {
  const whole = `
$ErrorActionPreference = 'Stop'
$ProgressPreference = 'SilentlyContinue'
[Console]::OutputEncoding = New-Object Text.UTF8Encoding $false
$asked = $env:PELMOR_ASKED | ConvertFrom-Json
try {
  [Console]::Out.Write([string](& {${text}}))
} catch {
  [Console]::Error.Write($_.Exception.GetBaseException().Message)
  exit 1
}`
  // By its whole path: a bare name would be looked for in the current folder first.
  const folder = [process.env.SystemRoot ?? "C:\\Windows", "System32", "WindowsPowerShell", "v1.0"]
  const program = [...folder, "powershell.exe"].join("\\")
  const options = ["-NoProfile", "-NonInteractive", "-STA", "-ExecutionPolicy", "Bypass", "-EncodedCommand"]
  const encoded = Buffer.from(whole, "utf16le").toString("base64")
  return { program, args: [...options, encoded], env: { PELMOR_ASKED: JSON.stringify(asked) } }
}

const ASK = `
Add-Type -AssemblyName System.Windows.Forms
[Windows.Forms.Application]::EnableVisualStyles()
if ($asked.pick -eq 'folder') {
  $dialog = New-Object Windows.Forms.FolderBrowserDialog
  $dialog.Description = $asked.title
  $dialog.SelectedPath = $asked.folder
} else {
  $dialog = if ($asked.pick -eq 'save') { New-Object Windows.Forms.SaveFileDialog } else { New-Object Windows.Forms.OpenFileDialog }
  if ($asked.pick -eq 'files') { $dialog.Multiselect = $true }
  $dialog.Title = $asked.title
  $dialog.InitialDirectory = $asked.folder
  $dialog.FileName = $asked.name
  $dialog.Filter = $asked.filter
}
$front = New-Object Windows.Forms.Form -Property @{ TopMost = $true }
if ($dialog.ShowDialog($front) -eq 'OK') {
  if ($asked.pick -eq 'folder') { $dialog.SelectedPath } else { $dialog.FileNames -join [char]10 }
}`

const TELL = `
Add-Type -AssemblyName System.Windows.Forms
[void][Windows.Forms.MessageBox]::Show($asked.text, 'Pelmor', 'OK', 'Error')`

const PROXY = `
Get-ItemProperty 'HKCU:\\Software\\Microsoft\\Windows\\CurrentVersion\\Internet Settings' |
  Select-Object ProxyEnable, ProxyServer, ProxyOverride | ConvertTo-Json -Compress`

// Only fixed disks have a recycle bin: elsewhere the same call deletes. With all its dialogs the system asks before
// it deletes what the bin has no room for.
const TRASH = `
$disk = [IO.DriveInfo][IO.Path]::GetPathRoot($asked.path)
if ($disk.DriveType -ne 'Fixed') { throw "The disk $($disk.Name) has no recycle bin: delete the file yourself, or move it." }
Add-Type -AssemblyName Microsoft.VisualBasic
$how = 'AllDialogs', 'SendToRecycleBin', 'ThrowException'
if (Test-Path -LiteralPath $asked.path -PathType Container) {
  [Microsoft.VisualBasic.FileIO.FileSystem]::DeleteDirectory($asked.path, $how[0], $how[1], $how[2])
} else {
  [Microsoft.VisualBasic.FileIO.FileSystem]::DeleteFile($asked.path, $how[0], $how[1], $how[2])
}`
