#!/usr/bin/env bash
# Times the start of the program with a folder of 200 JPEGs of 12 megapixels until the first picture is on screen:
# with new pictures, and with those that it knows. The other image browsers that are installed do the same.
source "$(dirname "$0")/common.sh"
scripts/build release Vosk
startScreen 1280x800

mkdir "$work/pictures"
convert -size 4000x3000 'xc:#e040c0' "$work/pictures/1.jpg"
for i in $(seq 2 200); do
    cp "$work/pictures/1.jpg" "$work/pictures/$i.jpg"
done

# A row of 60 pixels in the colour of the pictures. The screen holds blue, green and red.
isShown() { grep -qaP '([\xb8-\xc8][\x38-\x48][\xd8-\xe8].){60}' "$work/Xvfb_screen0"; }

# Prints the seconds. Every program has a home of its own.
start() {
    useHome "$1"
    local begin=$EPOCHREALTIME
    setsid dbus-run-session -- "$2" "$work/pictures" >"$work/log" 2>&1 &
    local program=$!
    until isShown || [ "${EPOCHREALTIME%.*}" -gt $((${begin%.*} + 60)) ]; do :; done
    awk -v begin="$begin" -v end="$EPOCHREALTIME" 'BEGIN { printf "%.2f\n", end - begin }'
    sleep 3 # thumbnails are stored
    kill -- -$program
    wait $program || true
    while isShown; do sleep 0.1; done
}

for _ in 1 2 3; do
    for program in build/release/bin/Vosk gwenview gthumb geeqie; do
        command -v $program >/dev/null || continue
        name=$(basename $program)
        rm -rf "${work:?}/$name"
        start "$name" $program >>"$work/$name.new"
        start "$name" $program >>"$work/$name.known"
    done
done
for times in "$work"/*.new; do
    name=$(basename "$times" .new)
    echo "$name: new $(best "$name.new") s, known $(best "$name.known") s"
done
