# Brings a machine to where Pelmor builds and runs; takes no time where everything is there already.
# Source it with `root` set, then call: prepare <program> …

say() { printf '%s\n' "$*" >&2; }
fail() { say "$*"; exit 1; }

# The Debian package that brings a program.
package_of() {
  case $1 in
    browser) echo chromium ;;
    fonts) echo "fontconfig fonts-noto-core fonts-noto-cjk fonts-noto-color-emoji" ;;
    xvfb-run) echo "xvfb xauth" ;;
    gio) echo libglib2.0-bin ;;
    xdg-open) echo xdg-utils ;;
    dbus-send | dbus-daemon) echo dbus ;;
    gnome-keyring-daemon) echo gnome-keyring ;;
    bwrap) echo bubblewrap ;;
    ps) echo procps ;;
    *) echo "$1" ;;
  esac
}

has() {
  case $1 in
    browser)
      [ -n "${PELMOR_BROWSER:-}" ] && return 0
      for name in chromium chromium-browser google-chrome google-chrome-stable microsoft-edge; do
        command -v "$name" >/dev/null && return 0
      done
      for app in "Google Chrome" Chromium "Microsoft Edge"; do
        [ -d "/Applications/$app.app" ] && return 0
      done
      return 1
      ;;
    fonts) [ -n "$(fc-list :lang=zh family 2>/dev/null)" ] ;;
    ffmpeg) { command -v ffmpeg && command -v ffprobe; } >/dev/null ;;
    *) command -v "$1" >/dev/null ;;
  esac
}

# Without these nothing works; the others only serve single commands, which say themselves what they miss.
is_vital() { case $1 in browser | ffmpeg | xvfb-run) ;; *) return 1 ;; esac; }

install_programs() {
  local missing=() vital=() packages=() program
  for program in "$@"; do
    has "$program" && continue
    missing+=("$program")
    ! is_vital "$program" || vital+=("$program")
  done
  [ ${#missing[@]} -gt 0 ] || return 0
  for program in "${missing[@]}"; do
    read -ra found <<<"$(package_of "$program")"
    packages+=("${found[@]}")
  done
  local as_root=()
  if [ "$(id -u)" != 0 ]; then as_root=(sudo); fi
  if ! command -v apt-get >/dev/null || { [ ${#as_root[@]} -gt 0 ] && ! command -v sudo >/dev/null; }; then
    [ ${#vital[@]} -gt 0 ] || return 0
    fail "Pelmor needs ${vital[*]}: install it with your system's package manager (Debian calls it ${packages[*]}), then run this again."
  fi
  say "Installing ${packages[*]} …"
  { "${as_root[@]}" apt-get update -q && "${as_root[@]}" env DEBIAN_FRONTEND=noninteractive \
    apt-get install -q -y --no-install-recommends "${packages[@]}"; } >&2 ||
    fail "The system packages could not be installed: run 'apt-get install ${packages[*]}' and see what it says."
}

install_packages() {
  local installed=$root/node_modules/.installed-lock
  cmp -s "$root/package-lock.json" "$installed" && return 0
  say "Installing the npm packages …"
  local how=ci
  [ ! -d "$root/node_modules" ] || how=install
  (cd "$root" && npm "$how" --loglevel=error) >&2 || fail "The npm packages could not be installed: run 'npm ci' and see what it says."
  cp "$root/package-lock.json" "$installed"
}

build() {
  local built=$root/dist/main.js
  [ -f "$built" ] && [ -z "$(find "$root/src" "$root/scripts" "$root/build.mjs" "$root/package-lock.json" -newer "$built" -print -quit)" ] && return 0
  (cd "$root" && node build.mjs) || fail "The build failed."
}

prepare() {
  command -v node >/dev/null || fail "Pelmor needs Node.js 20.19 or later: install it with your system's package manager."
  node -e 'const [a, b] = process.versions.node.split(".").map(Number); process.exit(a > 20 || (a === 20 && b >= 19) ? 0 : 1)' ||
    fail "Pelmor needs Node.js 20.19 or later; this is $(node --version)."
  install_programs "$@"
  install_packages
  build
}
