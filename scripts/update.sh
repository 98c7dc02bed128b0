#!/bin/sh
# Updates the program behind the service `vantrel`. The new one is made ready in a folder beside it: whatever fails there, the shop stays open.
set -e
here=$(cd "$(dirname "$0")/.." && pwd -P)
if [ -e "$here/data" ]; then
  echo "Nothing was updated: move $here/data out of the program's folder first, and name its new place in DATA_DIR" >&2
  exit 1
fi
# The server runs as another user, who has to read all of it.
umask 022

rm -rf "$here.new"
cp -a "$here" "$here.new"
cd "$here.new"
git pull
npm ci
npx vite build

rm -rf "$here.old"
mv "$here" "$here.old"
mv "$here.new" "$here"
systemctl restart vantrel
