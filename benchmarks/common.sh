# What the scripts here share. They run from the top of the tree, with a folder "$work" that ends with them.
set -euo pipefail
export LC_ALL=C
cd "$(dirname "${BASH_SOURCE[0]}")/.."
work=$(mktemp -d)
trap 'jobs -p | xargs -r kill 2>/dev/null; wait; rm -r "$work"' EXIT

# A JPEG of 24 megapixels that is as hard to decode as a photo.
makePhoto() { convert -size 6000x4000 plasma:fractal -attenuate 0.3 +noise Gaussian -quality 90 "$1"; }

# Prints how long a command takes.
seconds() {
    local start=$EPOCHREALTIME
    "$@" >/dev/null
    awk -v start="$start" -v end="$EPOCHREALTIME" 'BEGIN { print end - start }'
}

# Of the times in a file. Rivals are timed turn by turn and the best of each counts: others may be using the
# machine.
best() { sort -g "$work/$1" | head -1; }

# A screen of a size, whose pixels stand in "$work/Xvfb_screen0".
startScreen() {
    Xvfb -noreset -displayfd 3 -screen 0 "$1x24" -fbdir "$work" 3>"$work/display" 2>/dev/null &
    until [ -s "$work/display" ]; do sleep 0.1; done
    DISPLAY=:$(cat "$work/display")
    export DISPLAY QT_QPA_PLATFORM=xcb
}

# A home of its own for the programs started from here on.
useHome() {
    export HOME=$work/$1 XDG_RUNTIME_DIR=$work/$1/run
    unset XDG_CONFIG_HOME XDG_DATA_HOME XDG_CACHE_HOME
    mkdir -p "$XDG_RUNTIME_DIR"
    chmod 700 "$XDG_RUNTIME_DIR"
}
