#!/usr/bin/env bash
# Times 80 JPEGs of 24 megapixels made into thumbnails, by us and by vipsthumbnail (of the package libvips-tools).
set -euo pipefail
export LC_ALL=C
cd "$(dirname "$0")/.."
scripts/build benchmark benchmark-thumbnails

folder=$(mktemp -d)
trap 'rm -r "$folder"' EXIT
convert -size 6000x4000 plasma:fractal -attenuate 0.3 +noise Gaussian -quality 90 "$folder/1.jpg"
for i in $(seq 2 80); do
    cp "$folder/1.jpg" "$folder/$i.jpg"
done

ours() { build/benchmark/bin/benchmark-thumbnails "$folder"/*.jpg; }
theirs() { printf '%s\0' "$folder"/*.jpg | xargs -0 -P8 -n10 vipsthumbnail --size 400 -o "$folder/%s.out.jpeg"; }
seconds() {
    local start=$EPOCHREALTIME
    "$1"
    awk -v start="$start" -v end="$EPOCHREALTIME" 'BEGIN { print end - start }'
}

# Turn by turn, the best of each: others may be using the machine.
best() { sort -n | head -1; }
for _ in 1 2 3 4 5; do
    seconds ours >>"$folder/ours"
    seconds theirs >>"$folder/theirs"
done
awk -v ours="$(best <"$folder/ours")" -v theirs="$(best <"$folder/theirs")" \
    'BEGIN { printf "ours %.2f s, vipsthumbnail %.2f s, ratio %.2f\n", ours, theirs, ours / theirs }'
