#!/bin/sh
# Updates the program of the service `vantrel`. The new version is prepared in a folder beside the running one, and must reply
# after its start. If anything fails, the store goes on with the version that it has.
set -e
here=$(cd "$(dirname "$0")/.." && pwd -P)
# After an earlier update, the terminal is still in the folder of the old version, whose name now ends with `.old`.
here=${here%.old}

exec 9<"$here/.."
flock -n 9 || { echo "Another update is running" >&2; exit 1; }
trap 'code=$?; rm -rf "$here.new"; [ $code = 0 ] || echo "Nothing was updated" >&2' EXIT
trap 'exit 1' HUP INT TERM

# Waits up to a minute until the server replies. Its port is in the settings of its process.
wait_for_reply() {
  for _ in $(seq 60); do
    sleep 1
    "$here/node_modules/.bin/node" -e '
      const lines = fs.readFileSync(`/proc/${process.argv[1]}/environ`, "utf8").split("\0")
      const settings = Object.fromEntries(lines.map(line => line.split("=")))
      process.env.NODE_TLS_REJECT_UNAUTHORIZED = "0"
      const address = `http${settings.TLS_CERT ? "s" : ""}://localhost:${settings.PORT || 8080}/salesapi/server.html`
      fetch(address, { signal: AbortSignal.timeout(1000) }).then(answer => answer.json())
    ' "$(systemctl show --property MainPID --value vantrel)" 2>/dev/null && return
  done
  return 1
}

# Keeps the new version if it replies; otherwise brings back the last one.
keep_or_roll_back() {
  if wait_for_reply; then
    # If `git pull` has brought nothing new, `.old` stays as it is, so that people can still go back to an older version.
    if [ "$(git -C "$here" rev-parse HEAD)" != "$(git -C "$here.last" rev-parse HEAD)" ]; then
      rm -rf "$here.old"
      mv "$here.last" "$here.old"
    fi
    rm -rf "$here.last"
  else
    mv "$here" "$here.new"
    mv "$here.last" "$here"
    systemctl restart vantrel || true
    echo "The new program gives no answer, and the last one is back: journalctl -u vantrel tells why" >&2
    exit 1
  fi
}

# An earlier update was interrupted before it was clear whether the new version replies.
if [ -e "$here.last" ]; then keep_or_roll_back; fi

data=$(find "$here" -name node_modules -prune -o -name store.db -print)
if [ "$data" ]; then
  echo "Move the folder of $data out of the program's folder first, and name its new place in DATA_DIR" >&2
  exit 1
fi
if [ "$(df --output=avail "$here/.." | tail -n 1)" -lt 1000000 ]; then
  echo "An update takes 1 GB on the disk" >&2
  exit 1
fi

# The server runs as another user, who must be able to read all files.
umask 022
rm -rf "$here.new"
cp -a "$here" "$here.new"
(
  cd "$here.new"
  git pull --rebase --autostash
  # `git pull` also succeeds if it couldn't merge files that were edited here.
  git --no-pager diff --diff-filter=U --name-only --exit-code || {
    echo "These files were edited here, and can't be merged. Copy them, undo the edits with git checkout, and update again" >&2
    exit 1
  }
  npm ci
  npx vite build
)
# Write everything to the disk: after a power cut, files of the new version could be missing otherwise.
sync

# From here on the update runs to its end, even if the terminal is closed or this shell is killed.
trap '' HUP INT TERM
(
  mv "$here" "$here.last"
  mv "$here.new" "$here"
  systemctl restart vantrel || true
  keep_or_roll_back
)
