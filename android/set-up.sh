#!/bin/bash
# Brings what the package is built with into the folder $1: Debian's packages, and types from npm for a check.
# Runs once, as root, on Debian 12.
set -euo pipefail
tools=$1
export DEBIAN_FRONTEND=noninteractive
work=$(mktemp -d)
chmod 755 "$work"
trap 'rm -rf "$work"' EXIT
mkdir "$work/tools"

# Whoever waits learns soon that a mirror can't be reached.
export APT_CONFIG=$work/patience
echo 'Acquire { Retries "1"; http::Timeout "20"; https::Timeout "20"; };' >"$APT_CONFIG"

apt-get update -qq
apt-get install -y -qq --no-install-recommends \
    default-jdk-headless aapt zipalign apksigner android-framework-res libguava-java \
    dexdump libandroid-json-java libasm-java libxerial-sqlite-jdbc-java >/dev/null # this line: checks and tests

# The dexer (dx 1.11) lies inside this package of Debian 12. Only unpacked: installing it would bring all of Gradle.
(cd "$work" && apt-get -qq -o APT::Sandbox::User=root download libgradle-android-plugin-java)

# The framework jar (API 23, the newest in any Debian) is not in Debian 12. Debian 11 and sid have the same file.
# It is fetched with an apt state of its own, so this machine's package sources stay as they are.
framework() {
    rm -rf "$work/apt" && mkdir -p "$work"/apt/{lists/partial,cache/archives/partial} && : >"$work/apt/status"
    local mirror
    mirror=$(apt-get indextargets --format '$(REPO_URI)' 'Created-By: Packages' | head -1) # the machine's own
    echo "deb [signed-by=/usr/share/keyrings/debian-archive-keyring.gpg] $mirror $1 main" >"$work/apt/sources.list"
    local options=(-qq -o Dir::Etc::sourcelist="$work/apt/sources.list" -o Dir::Etc::sourceparts=/dev/null
        -o Dir::State::lists="$work/apt/lists" -o Dir::State::status="$work/apt/status" -o Dir::Cache="$work/apt/cache"
        -o APT::Sandbox::User=root -o Acquire::IndexTargets::deb::Contents-deb::DefaultEnabled=false)
    apt-get "${options[@]}" update && (cd "$work" && apt-get "${options[@]}" download libandroid-23-java)
}
framework sid || framework bullseye

for package in "$work"/*.deb; do dpkg-deb -x "$package" "$work/tools"; done

# The types of the newest API, to check the host's calls against; nothing of it is compiled or shipped.
npm install --prefix "$work/tools" --no-audit --no-fund --loglevel=error \
    --fetch-retries=1 --fetch-timeout=120000 @nativescript/types-android@9.1.1 >/dev/null

# Under its name only when it is whole.
rm -rf "$tools"
mkdir -p "$(dirname "$tools")"
mv "$work/tools" "$tools"
