#!/usr/bin/env bash
# Packs Pelmor for Debian and its relatives, with the feed that tells installed copies of it.
#   scripts/debian/build.sh [VERSION]     writes into release/
# ARCHITECTURE.md names the settings of its makers that a build keeps.
set -euo pipefail
root=$(cd "$(dirname "${BASH_SOURCE[0]}")/../.." && pwd)
here=$root/scripts/debian
source "$root/scripts/prepare.sh"
cd "$root"
prepare

version=${1:-$(node -p 'require("./package.json").version')}
arch=$(dpkg --print-architecture)
cpu=$(node -p process.arch)
file=pelmor_${version}_$arch.deb

stage=$(mktemp -d)
trap 'rm -rf "$stage"' EXIT
chmod 755 "$stage"
app=$stage/usr/lib/pelmor/package
share=$stage/usr/share
install -d "$app" "$share/doc/pelmor" release

say "Building …"
node build.mjs --release "$app/dist"
# Only the main process maps its errors back to the source.
find "$app"/dist/{renderer,sandbox} -name '*.map' -delete
cp -r resources "$app"
printf deb >"$app/resources/package-type"

say "Collecting the npm packages …"
cp package.json package-lock.json .npmrc "$app"
(
  cd "$app"
  npm ci --omit=dev --ignore-scripts --loglevel=error >&2
  npm pkg set version="$version"
  npm pkg delete devDependencies allowScripts scripts
  rm -r package-lock.json .npmrc node_modules/.package-lock.json node_modules/.bin
  # What they bring for people who write programs, and for other machines.
  find node_modules -type f \( -name '*.map' -o -name '*.ts' -o -name '*.[cm]ts' \) -delete
  find node_modules/*/prebuilds -mindepth 1 -maxdepth 1 ! -name "linux-$cpu" -exec rm -r {} +
  find node_modules/onnxruntime-node/bin/*/* -mindepth 1 -maxdepth 1 ! -path "*/linux/$cpu" -exec rm -r {} +
)

# Debian 12 has Node.js 18, so the package brings its own.
say "Collecting Node.js …"
(
  cd "$stage"
  tar -xzf "$(npm pack --silent "node-linux-$cpu@22")"
  mv package/bin/node "$app/node"
  mv package/LICENSE "$share/doc/pelmor/node-license"
  rm -r package ./*.tgz
)

install -D -m 755 "$here/pelmor" "$stage/usr/bin/pelmor"
install -D -m 644 "$here/pelmor.desktop" "$share/applications/pelmor.desktop"
install -D -m 644 "$here/pelmor.svg" "$share/icons/hicolor/scalable/apps/pelmor.svg"
install -m 644 resources/docs/NOTICE.md "$share/doc/pelmor/copyright"
install -D -m 755 -t "$stage/DEBIAN" "$here"/{postinst,prerm}
install -m 644 "$here/triggers" "$stage/DEBIAN"
{
  printf 'Package: pelmor\nVersion: %s\nArchitecture: %s\n' "$version" "$arch"
  printf 'Installed-Size: %s\n' "$(du -sk --exclude=DEBIAN "$stage" | cut -f1)"
  grep -v '^#' "$here/control"
} >"$stage/DEBIAN/control"

say "Packing …"
dpkg-deb --root-owner-group -Zxz --build "$stage" "release/$file" >&2
node "$here/feed.mjs" "$version" "release/$file"
say "release/$file"
