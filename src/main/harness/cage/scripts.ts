// What only a shell does well: mounting, in the order in which things lie over one another.

/** Where a cage has files of ours. */
export const OURS = "/run/pelmor"

/**
 * Mounts what is at a path, and not what a link leads to that an agent has put there meanwhile: what was opened is looked
 * at, and then mounted.
 */
const PIN = `
pin() {
  exec 9< "$1" && [ "$(readlink /proc/self/fd/9)" = "$1" ] && mount -c --rbind /proc/self/fd/9 "$2" || return 1
  exec 9<&-
}`

/**
 * WORLD NET PORTS REPOSITORY UNSHARE PASTA BWRAP PROGRAM…: runs as the root of a namespace of its own, so it may mount for
 * itself. What bwrap is told else stands in a file, since every user of the machine sees command lines.
 * WORLD becomes the root folder of the cage, and what is mounted there later appears in the cage. The network of the cage
 * has the internet, and of this machine's own services those at PORTS; without PASTA it is the machine's.
 */
export const HOLD = `${PIN}
world=$1 net=$2 ports=$3 repository=$4 unshare=$5 pasta=$6 bwrap=$7
shift 7
mount -t tmpfs -o mode=0755 cage "$world" && mount --make-shared "$world" || exit 125
[ -z "$repository" ] || pin "$repository" "$world.git" || exit 125
[ -n "$pasta" ] || exec "$bwrap" --bind "$world" / --args 8 -- "$@" 8< "$world.args"
: > "$net" && "$unshare" --net="$net" true || exit 125
setpriv --pdeathsig KILL "$pasta" --quiet --foreground --pid "$world.pid" --config-net --no-map-gw \\
  -t none -u none -T "$ports" -U 53 --netns-only --netns "$net" < /dev/null > /dev/null &
until [ -s "$world.pid" ]; do kill -0 $! 2> /dev/null || exit 125; sleep 0.01; done
exec nsenter --net="$net" "$bwrap" --bind "$world" / --args 8 -- "$@" 8< "$world.args"`

/**
 * WORLD, and then any of \`close PATH\`, \`read FROM PATH\` and \`write FROM PATH\`: changes the cage while it is lived in. What
 * is only read is made so in a place that the cage doesn't see, else it could be written for a moment.
 */
export const DOOR = `${PIN}
world=$1
shift
while [ $# -gt 0 ]; do
  way=$1
  if [ "$way" = close ]; then
    umount -l "$world$2"
    shift 2
    continue
  fi
  from=$2 place=$world$3 stage=$world.folder
  shift 3
  if [ -d "$from" ]; then mkdir -p "$place"; else
    stage=$world.file
    mkdir -p "\${place%/*}"
    [ -e "$place" ] || : > "$place"
  fi
  pin "$from" "$stage"
  if [ "$way" = read ]; then
    awk -v at="$stage" '$5 == at || index($5, at "/") == 1 { sub(/^rw/, "ro", $6); print $6, $5 }' /proc/self/mountinfo |
      while read -r options each; do mount -c -o "remount,bind,$options" "$(printf %b "$each")"; done
  fi
  mount -c --rbind "$stage" "$place"
  umount -l "$stage"
done`

/** Runs each command of the agent where neither its program's keys and sign-in are, nor the program itself. */
export function commandShell({ shell, bwrap, bin, keys, files }: CommandShell): string {
  return `#!/bin/sh
unset ${keys.filter((name) => /^[A-Za-z_]\w*$/.test(name)).join(" ")} NONE
PATH=\${PATH#${bin}:} SHELL=${quoted(shell)}
export PATH SHELL
set -- ${quoted(shell)} "$@"
# In Codex's own sandbox root can make no further one.
[ "$(id -u)" != 0 ] || ${quoted(bwrap)} --bind / / --unshare-pid true 2> /dev/null || exec "$@"
for file in ${files.map(quoted).join(" ")}; do
  if [ -d "$file" ]; then set -- --tmpfs "$file" "$@"
  elif [ -e "$file" ]; then set -- --ro-bind /dev/null "$file" "$@"
  fi
done
set -- --bind / / --dev /dev --proc /proc --unshare-pid --die-with-parent --new-session "$@"
[ ! -e ${bin}/filter ] || exec ${quoted(bwrap)} --seccomp 7 "$@" 7< ${bin}/filter
exec ${quoted(bwrap)} "$@"
`
}

interface CommandShell {
  /** The real one, and the folder where this one takes its place. */
  shell: string
  bin: string
  bwrap: string
  /** The variables and files that commands don't get. */
  keys: readonly string[]
  files: readonly string[]
}

const quoted = (word: string) => `'${word.replaceAll("'", "'\\''")}'`
