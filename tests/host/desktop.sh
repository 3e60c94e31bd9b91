# What a hand does at a desktop of its own. Sourced by scripts that are called with TARN FOLDER.
# The screen stays as it is when the program ends: while it is set up anew, it refuses the next one.
[ -n "${DISPLAY_IS_OWN:-}" ] || DISPLAY_IS_OWN=1 exec xvfb-run -a -s "-screen 0 1300x820x24 -noreset -dumbSched -fbdir $2" "$0" "$@"
tarn=$1
cd "$2" && unset WAYLAND_DISPLAY
export HOME=$2 NO_AT_BRIDGE=1 GTK_IM_MODULE=gtk-im-context-simple

# Looks again when a window closes while it looks.
window() {
  for _ in {1..300}; do
    if xdotool search --onlyvisible --name "^$1$" >/dev/null 2>&1; then settle; return; fi
    sleep 0.1
  done
  echo "No window $1"
  exit 1
}
# What the threads of the program and of the desktop did so far, and whether they wait. It starts no program: on a busy
# machine that takes long.
look() {
  local file line
  now=""
  for file in /proc/{"$program","$screen"}/task/*/status; do
    while read -r line; do [[ $line == State* || $line == *ctxt_switches* ]] && now+="$line;"; done <"$file"
  done 2>/dev/null
}
# Until both wait, however busy the machine is: nothing is on its way then.
settle() {
  local before="" now
  while look; [ "$now" != "$before" ] || [[ $now == *State:[[:space:]][RD]* ]]; do before=$now; sleep 0.1; done
}
type() { xdotool type --delay 2 -- "$1"; }
click() { xdotool mousemove "$1" "$2" click 1; }
drag() { xdotool mousemove "$1" "$2" mousedown 1 mousemove "$3" "$4" mouseup 1; }
# Whether the upper part of the screen looks as it did when it was kept.
keep() { settle; cp Xvfb_screen0 kept; }
looksAsKept() { settle; cmp -n $((1300 * 4 * 650)) kept Xvfb_screen0; }
# Starts the program, perhaps with a template, and waits for its window.
start() {
  # With dynamic input, which is on at the first start, typed points would be relative.
  [ -e settings ] || { mkdir settings && printf '%s\n' '[Software\Quillane\tarn\Profiles\Default\Variables]' \
    '"DYNMODE" = 0' >settings/settings.txt; }
  timeout 280 "$tarn" --profile settings "$@" </dev/null &
  started=$!
  until program=$(pgrep -P $started); do sleep 0.1; done
  screen=$(pgrep -P $PPID Xvfb)
  window "Drawing1 .*"
}
