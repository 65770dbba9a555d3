#!/usr/bin/env bash
# Times a folder of 80 JPEGs of 24 megapixels made into thumbnails: by us, by us when we know them already, and by
# vipsthumbnail (of the package libvips-tools).
set -euo pipefail
export LC_ALL=C QT_QPA_PLATFORM=offscreen
cd "$(dirname "$0")/.."
scripts/build benchmark benchmark-thumbnails

folder=$(mktemp -d)
trap 'rm -r "$folder"' EXIT
convert -size 6000x4000 plasma:fractal -attenuate 0.3 +noise Gaussian -quality 90 "$folder/1.jpg"
for i in $(seq 2 80); do
    cp "$folder/1.jpg" "$folder/$i.jpg"
done

ours() { build/benchmark/bin/benchmark-thumbnails "$folder/thumbs.db" "$folder"/*.jpg; }
theirs() {
    local start=$EPOCHREALTIME
    printf '%s\0' "$folder"/*.jpg | xargs -0 -P8 -n10 vipsthumbnail --size 400 -o "$folder/%s.out.jpeg"
    awk -v start="$start" -v end="$EPOCHREALTIME" 'BEGIN { print end - start }'
}

# Turn by turn, the best of each: others may be using the machine.
best() { sort -n "$folder/$1" | head -1; }
for _ in 1 2 3 4 5; do
    rm -f "$folder"/thumbs.db*
    ours >>"$folder/new"
    ours >>"$folder/known"
    theirs >>"$folder/theirs"
done
awk -v new="$(best new)" -v known="$(best known)" -v theirs="$(best theirs)" 'BEGIN {
    printf "new %.2f s, known %.2f s, vipsthumbnail %.2f s: ratios %.2f and %.2f\n",
        new, known, theirs, new / theirs, known / theirs }'
