#!/bin/bash
# Builds and checks the package. Settings come from scripts/android/build-package.mjs:
#   TOOLS  what set-up.sh brought      WEB  the built app      OUT  where everything goes
#   VERSION VERSION_CODE               KEY KEY_PASS  the signing key      IS_FOR_DESK  "yes": asks the desk's own service, and tells
#   the phone's log what it does
set -euo pipefail
cd "$(dirname "$0")"
java=$TOOLS/usr/share/java
framework=$java/com.android.android-23.jar
resources=/usr/share/android-framework-res/framework-res.apk # the resource table of API 29
dexer=$java/com.android.tools.build.builder-2.2.2.jar:/usr/share/java/guava.jar
types=$TOOLS/node_modules/@nativescript/types-android/lib/android/android-platform-21-37-merged.d.ts
rm -rf "$OUT" && mkdir -p "$OUT"/{gen,declared,classes,assets}
cp -r res "$OUT/res"
cp -r "builds/$([ "$IS_FOR_DESK" = yes ] && echo desk || echo public)/." "$OUT/res"

# 1. The few declarations newer than the jar, then the host against both. This dexer reads class files up to Java 7.
compile=(javac -nowarn -Xlint:-options -source 7 -target 7 -encoding UTF-8)
"${compile[@]}" -bootclasspath "$framework" -d "$OUT/declared" $(find declarations -name '*.java')
aapt package -f -m -J "$OUT/gen" -M AndroidManifest.xml -S "$OUT/res" -I "$resources"
"${compile[@]}" -bootclasspath "$OUT/declared:$framework" -d "$OUT/classes" $(find src "$OUT/gen" -name '*.java') 2>"$OUT/compiler" ||
    { cat "$OUT/compiler"; exit 1; }

# 2. Class files to dex.
java -cp "$dexer" com.android.dx.command.Main --dex --output="$OUT/classes.dex" "$OUT/classes"

# 3. Manifest, resources and the web app. aapt leaves out folders named _x and .x unless told otherwise.
cp -r "$WEB" "$OUT/assets/www"
aapt package -f --ignore-assets '!.git' --version-name "$VERSION" --version-code "$VERSION_CODE" \
    -M AndroidManifest.xml -S "$OUT/res" -A "$OUT/assets" -I "$resources" -F "$OUT/unaligned.apk"
(cd "$OUT" && aapt add unaligned.apk classes.dex >/dev/null && jar xf unaligned.apk AndroidManifest.xml)
node keep-window.mjs "$OUT/AndroidManifest.xml"
(cd "$OUT" && jar ufM unaligned.apk AndroidManifest.xml)

# 4. Align, then sign, in this order.
apk=$OUT/kestrova.apk
zipalign -f -p 4 "$OUT/unaligned.apk" "$apk"
rm -r "$OUT/unaligned.apk" "$OUT/assets"
apksigner sign --ks "$KEY" --ks-pass env:KEY_PASS --min-sdk-version 26 --v1-signing-enabled false "$apk"

# 5. What can be checked without a phone.
apksigner verify --min-sdk-version 26 "$apk"
zipalign -c -p 4 "$apk"
for class in $(aapt dump xmltree "$apk" AndroidManifest.xml | sed -n 's/.*android:name.*"\(\.[^"]*\)".*/\1/p'); do
    dexdump "$OUT/classes.dex" | grep -F "'Lcom/kestrova/app/${class#.};'" >/dev/null ||
        { echo "The manifest names a class that isn't there: $class"; exit 1; }
done
dexdump -d "$OUT/classes.dex" | node check-calls.mjs 26 "$types" $(cat newer-classes.txt)
