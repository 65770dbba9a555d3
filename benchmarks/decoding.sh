#!/usr/bin/env bash
# Times a JPEG of 24 megapixels decoded into layers, by us and by djpeg, which only decodes.
set -euo pipefail
export LC_ALL=C
cd "$(dirname "$0")/.."
scripts/build benchmark benchmark-decoding

folder=$(mktemp -d)
trap 'rm -r "$folder"' EXIT
convert -size 6000x4000 plasma:fractal -attenuate 0.3 +noise Gaussian -quality 90 "$folder/picture.jpg"

# Turn by turn, the best of each: others may be using the machine.
for _ in $(seq 30); do
    build/benchmark/bin/benchmark-decoding "$folder/picture.jpg" >>"$folder/ours"
    start=$EPOCHREALTIME
    djpeg "$folder/picture.jpg" >/dev/null
    awk -v start="$start" -v end="$EPOCHREALTIME" 'BEGIN { print end - start }' >>"$folder/theirs"
done
best() { sort -g | head -1; }
awk -v ours="$(best <"$folder/ours")" -v theirs="$(best <"$folder/theirs")" \
    'BEGIN { printf "ours %.3f s, djpeg %.3f s, ratio %.2f\n", ours, theirs, ours / theirs }'
