#!/bin/sh
# Updates the program behind the service `vantrel`. The new one is made ready in a folder beside it, and has to answer:
# whatever fails, the shop goes on with the program that it has.
set -e
here=$(cd "$(dirname "$0")/.." && pwd -P)
# A shell that has updated before still stands in the last program's folder.
here=${here%.old}

exec 9<"$here/.."
flock -n 9 || { echo "Another update is running" >&2; exit 1; }
trap 'code=$?; rm -rf "$here.new"; [ $code = 0 ] || echo "Nothing was updated" >&2' EXIT
trap 'exit 1' HUP INT TERM

# Asks the server for a minute, where its own settings say that it listens.
answers() {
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

# Keeps the new program if it answers, else the last one.
settle() {
  if answers; then
    # Where `git pull` has brought nothing, there is still the program before to go back to.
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

# An update was cut short before this was known.
if [ -e "$here.last" ]; then settle; fi

data=$(find "$here" -name node_modules -prune -o -name store.db -print)
if [ "$data" ]; then
  echo "Move the folder of $data out of the program's folder first, and name its new place in DATA_DIR" >&2
  exit 1
fi
if [ "$(df --output=avail "$here/.." | tail -n 1)" -lt 1000000 ]; then
  echo "An update takes 1 GB on the disk" >&2
  exit 1
fi

# The server runs as another user, who has to read all of it.
umask 022
rm -rf "$here.new"
cp -a "$here" "$here.new"
(cd "$here.new" && git pull --rebase --autostash && npm ci && npx vite build)
# After a power cut, what isn't on the disk yet would be missing from the new program.
sync

# From here on it comes to its end, also when the terminal is closed, or the shell is killed that runs all this.
trap '' HUP INT TERM
(
  mv "$here" "$here.last"
  mv "$here.new" "$here"
  systemctl restart vantrel || true
  settle
)
