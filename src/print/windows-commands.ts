import { defaultPrintBridgeUrl } from '#src/core/device-prefs.ts'
import { downloadBytes } from './download-bytes.ts'

declare global {
  interface ImportMetaEnv {
    /** Of the print agent that this build serves, as hexadecimal digits. */
    readonly VITE_PRINT_AGENT_SHA256: string
  }
}

/** Opens the till in a window of its own whose receipts go to the default printer without a dialog. */
export function downloadKioskLauncherCmd(origin: string = location.origin): void {
  downloadCommands(kioskLauncherCmd(origin), 'vantu-silent-cashier.cmd')
}

/** Installs the print agent on a cashier's computer, for this store's address. */
export function downloadPrintAgentInstallerCmd(origin: string = location.origin): void {
  const script = printAgentInstallerCmd(origin, import.meta.env.VITE_PRINT_AGENT_SHA256)
  downloadCommands(script, 'install-vantu-print-agent.cmd')
}

const downloadCommands = (lines: string, fileName: string) =>
  downloadBytes(new TextEncoder().encode(lines), fileName, 'text/plain;charset=utf-8')

/** Without what a command line would take for its own. */
const cleanOrigin = (origin: string) => origin.replace(/["%&|^<>]/g, '').replace(/\/+$/, '')

const commandFile = (...lines: string[]) => `${['@echo off', 'setlocal', ...lines].join('\r\n')}\r\n`

const browsers = [
  String.raw`%ProgramFiles%\Google\Chrome\Application\chrome.exe`,
  String.raw`%ProgramFiles(x86)%\Google\Chrome\Application\chrome.exe`,
  String.raw`%LocalAppData%\Google\Chrome\Application\chrome.exe`,
  String.raw`%ProgramFiles(x86)%\Microsoft\Edge\Application\msedge.exe`,
  String.raw`%ProgramFiles%\Microsoft\Edge\Application\msedge.exe`,
]

export const kioskLauncherCmd = (origin: string): string =>
  commandFile(
    `set "POS_URL=${cleanOrigin(origin)}/pos"`,
    String.raw`set "PROFILE_DIR=%LOCALAPPDATA%\VantuCashierKiosk"`,
    'if not exist "%PROFILE_DIR%" mkdir "%PROFILE_DIR%"',
    'set "BROWSER_EXE="',
    ...browsers.map((path) => `if not defined BROWSER_EXE if exist "${path}" set "BROWSER_EXE=${path}"`),
    'if not defined BROWSER_EXE start "" "%POS_URL%"',
    'if not defined BROWSER_EXE exit /b 0',
    'start "" "%BROWSER_EXE%" --user-data-dir="%PROFILE_DIR%" --kiosk-printing --app="%POS_URL%"',
    'exit /b 0',
  )

const agentFile = 'vantu-print-agent.mjs'
const agentFolder = String.raw`%LOCALAPPDATA%\VantuPrintAgent`

/**
 * Everything that varies reaches PowerShell as a variable, never as part of its commands. The agent that runs already
 * is ended once its successor has been checked: it would keep the port, and the address it was installed for.
 */
const fetchAgent = [
  "$ErrorActionPreference = 'Stop'",
  "$ProgressPreference = 'SilentlyContinue'",
  "[Net.ServicePointManager]::SecurityProtocol = 'Tls12'",
  "$new = $env:AGENT_FILE + '.new'",
  'Invoke-WebRequest -UseBasicParsing -Uri $env:AGENT_URL -OutFile $new',
  '$sum = [Security.Cryptography.SHA256]::Create().ComputeHash([IO.File]::ReadAllBytes($new))',
  "if ([BitConverter]::ToString($sum).Replace('-', '') -ne $env:AGENT_SHA256) { exit 1 }",
  'Move-Item -Force -LiteralPath $new -Destination $env:AGENT_FILE',
  `Get-CimInstance Win32_Process -Filter 'Name = ''node.exe''' | Where-Object { $_.CommandLine -like '*${agentFile}*' } | ForEach-Object { Stop-Process -Force -Id $_.ProcessId }`,
].join('; ')

/** `sha256` is what the agent must have to replace the one that is installed. */
export function printAgentInstallerCmd(origin: string, sha256: string): string {
  const store = cleanOrigin(origin)
  const options = `--listen-port ${new URL(defaultPrintBridgeUrl).port} --trusted-origin ${store}`
  // At logon the folder is looked up again, since this file can't carry the letters of every user's name.
  const atLogon = `cmd /c node ""${agentFolder.replaceAll('%', '%%')}\\${agentFile}"" ${options}`
  return commandFile(
    `set "AGENT_DIR=${agentFolder}"`,
    'if not exist "%AGENT_DIR%" mkdir "%AGENT_DIR%"',
    `set "AGENT_FILE=%AGENT_DIR%\\${agentFile}"`,
    `set "AGENT_URL=${store}/tools/${agentFile}"`,
    `set "AGENT_SHA256=${sha256}"`,
    `powershell -NoProfile -ExecutionPolicy Bypass -Command "${fetchAgent}"`,
    'if errorlevel 1 (',
    '  echo [Vantu] The print agent could not be downloaded as this store serves it. Nothing was changed.',
    '  echo [Vantu] Download this installer again from the printer settings and run it once more.',
    '  pause',
    '  exit /b 1',
    ')',
    'where node >nul 2>nul',
    'if errorlevel 1 (',
    '  echo [Vantu] Please install the Vantu desktop app, which has a print bridge of its own, or Node.js LTS.',
    '  echo [Vantu] Then run this installer again.',
    '  pause',
    '  exit /b 1',
    ')',
    String.raw`set "STARTUP_DIR=%APPDATA%\Microsoft\Windows\Start Menu\Programs\Startup"`,
    String.raw`if exist "%STARTUP_DIR%" >"%STARTUP_DIR%\VantuPrintAgent.vbs" echo CreateObject^("WScript.Shell"^).Run "${atLogon}", 0, False`,
    `start "Vantu Silent Print Agent" /min cmd /c node "%AGENT_FILE%" ${options}`,
    'exit /b 0',
  )
}
