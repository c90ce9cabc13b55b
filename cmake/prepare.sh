# Sourced by ./run and ./test: goes to the collection's folder and installs what the programs need.
set -euo pipefail
cd "$(dirname "${BASH_SOURCE[0]}")/.."

# Of those that a file lists.
install_missing_packages() {
  local missing=() package
  while read -r package; do
    dpkg-query -W -f='${db:Status-Abbrev}' "$package" 2>/dev/null | grep -q '^ii' ||
      missing+=("$package")
  done < "$1"
  [ ${#missing[@]} -gt 0 ] || return 0

  echo "Installing missing packages: ${missing[*]}" >&2
  local as_root=()
  if [ "$(id -u)" -ne 0 ]; then
    command -v sudo >/dev/null || {
      echo "Please install them as root: apt-get install ${missing[*]}" >&2
      return 1
    }
    as_root=(sudo)
  fi
  "${as_root[@]}" apt-get update -qq >&2
  "${as_root[@]}" env DEBIAN_FRONTEND=noninteractive apt-get install -y -qq "${missing[@]}" >&2
}

# build PRESET TARGET: configures when needed and builds what changed. Quiet unless it fails.
build() {
  local log
  log=$(mktemp)
  if ! { cmake --preset "$1" && cmake --build --preset "$1" --target "$2"; } >"$log" 2>&1; then
    grep -E -A12 'error|Error|FAILED' "$log" >&2 || cat "$log" >&2
    rm -f "$log"
    echo "The $1 build failed." >&2
    return 1
  fi
  rm -f "$log"
}

install_missing_packages cmake/packages.txt
