#!/usr/bin/env bash
# Times the first sight of a JPEG of 24 megapixels against djpeg, which only decodes it.
set -euo pipefail
export LC_ALL=C
cd "$(dirname "$0")/.."
scripts/build benchmark benchmark-viewing

folder=$(mktemp -d)
trap 'rm -r "$folder"' EXIT
convert -size 6000x4000 plasma:fractal -attenuate 0.3 +noise Gaussian -quality 90 "$folder/picture.jpg"

# Turn by turn, the best of each: others may be using the machine.
for _ in $(seq 10); do
    build/benchmark/bin/benchmark-viewing "$folder/picture.jpg" >>"$folder/ours"
    start=$EPOCHREALTIME
    djpeg "$folder/picture.jpg" >/dev/null
    awk -v start="$start" -v end="$EPOCHREALTIME" 'BEGIN { print "djpeg", end - start }' >>"$folder/ours"
done
sort -k1,1 -k2,2g "$folder/ours" | awk '$1 != last { print; last = $1 }'
