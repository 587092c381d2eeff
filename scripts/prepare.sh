# Brings a machine to where Pelmor builds and runs; takes no time where everything is there already.
# Source it with `root` set, then call: prepare <program> …

say() { printf '%s\n' "$*" >&2; }
fail() { say "$*"; exit 1; }

# Shows a step in one line, and how far it is where somebody looks: step WHAT HOW_FAR COMMAND …
# HOW_FAR reads each `line` that the command prints, and sets `percent` where it tells. The others show if it fails.
step() {
  local what=$1 how_far=$2 printed line percent seen=0
  shift 2
  printed=$(mktemp)
  printf '%s …' "$what" >&2
  if "$@" 2>&1 </dev/null | while IFS= read -r line; do
    percent=
    "$how_far"
    if [ -z "$percent" ]; then printf '%s\n' "$line" >>"$printed"
    elif [ -t 2 ]; then printf '\r%s … %s %%' "$what" "$percent" >&2
    fi
  done; then
    if [ -t 2 ]; then printf '\r%s … done \n' "$what" >&2; else say; fi
    rm "$printed"
  else
    say
    tail -n 20 "$printed" >&2
    rm "$printed"
    return 1
  fi
}

in_root() { cd "$root" && "$@"; }

# It downloads first, and then installs.
apt_percent() {
  [[ $line =~ ^(dl|pm)status:.*:([0-9]+)\.[0-9]+: ]] || return 0
  percent=$((BASH_REMATCH[2] / 2))
  [ "${BASH_REMATCH[1]}" = dl ] || percent=$((percent + 50))
}

# Each package is asked about, and then fetched.
npm_percent() {
  [[ $line == "npm http fetch"* ]] || return 0
  seen=$((seen + 1))
  percent=$((seen * 50 / needed))
  [ "$percent" -lt 100 ] || percent=99
}

no_percent() { :; }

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
    pasta) echo passt ;;
    unshare) echo util-linux ;;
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

# An older system has no package for some of the others. Whoever never asked for its list doesn't know yet.
is_offered() {
  is_vital "$1" || ! compgen -G "/var/lib/apt/lists/*Packages*" >/dev/null || apt-cache show $(package_of "$1") &>/dev/null
}

packages_of() {
  local program
  for program in "$@"; do
    ! is_offered "$program" || package_of "$program"
  done
}

install_programs() {
  local missing=() vital=() packages=() program
  for program in "$@"; do
    has "$program" && continue
    is_offered "$program" || continue
    missing+=("$program")
    ! is_vital "$program" || vital+=("$program")
  done
  [ ${#missing[@]} -gt 0 ] || return 0
  read -ra packages <<<"$(packages_of "${missing[@]}" | tr '\n' ' ')"
  local as_root=()
  if [ "$(id -u)" != 0 ]; then as_root=(sudo); fi
  if ! command -v apt-get >/dev/null || { [ ${#as_root[@]} -gt 0 ] && ! command -v sudo >/dev/null; }; then
    [ ${#vital[@]} -gt 0 ] || return 0
    fail "Pelmor needs ${vital[*]}: install it with your system's package manager (Debian calls it ${packages[*]}), then run this again."
  fi
  # It asks for the password on a line of its own.
  [ ${#as_root[@]} = 0 ] || sudo -v || fail "Pelmor needs ${missing[*]}: run 'apt-get install ${packages[*]}' as root, then this again."
  apt_get() { "${as_root[@]}" env DEBIAN_FRONTEND=noninteractive apt-get -q -o APT::Status-Fd=1 "$@"; }
  { step "Looking for Debian's packages" apt_percent apt_get update &&
    read -ra packages <<<"$(packages_of "${missing[@]}" | tr '\n' ' ')" &&
    step "Installing ${packages[*]}" apt_percent apt_get install -y --no-install-recommends "${packages[@]}"; } ||
    fail "The system packages could not be installed: run 'apt-get install ${packages[*]}' and see what it says."
}

# How many packages of the lock file are for this machine.
needed_packages() {
  node -p '
    const fits = (list, own) => !list || (list[0][0] === "!" ? !list.includes("!" + own) : list.includes(own))
    const { packages } = JSON.parse(require("fs").readFileSync(process.argv[1]))
    Object.values(packages).filter(({ os, cpu }) => fits(os, process.platform) && fits(cpu, process.arch)).length
  ' "$root/package-lock.json"
}

install_packages() {
  local installed=$root/node_modules/.installed-lock
  cmp -s "$root/package-lock.json" "$installed" && return 0
  local how=ci needed
  [ ! -d "$root/node_modules" ] || how=install
  needed=$(needed_packages)
  step "Installing the npm packages" npm_percent in_root npm "$how" --loglevel=http --no-progress --no-audit --no-fund ||
    fail "The npm packages could not be installed: run 'npm ci' and see what it says."
  cp "$root/package-lock.json" "$installed"
}

build() {
  local built=$root/dist/main.js
  [ -f "$built" ] && [ -z "$(find "$root/src" "$root/scripts" "$root/build.mjs" "$root/package-lock.json" -newer "$built" -print -quit)" ] && return 0
  step "Building Pelmor" no_percent in_root node build.mjs || fail "The build failed."
}

prepare() {
  command -v node >/dev/null || fail "Pelmor needs Node.js 20.19 or later: install it with your system's package manager."
  node -e 'const [a, b] = process.versions.node.split(".").map(Number); process.exit(a > 20 || (a === 20 && b >= 19) ? 0 : 1)' ||
    fail "Pelmor needs Node.js 20.19 or later; this is $(node --version)."
  install_programs "$@"
  install_packages
  build
}
