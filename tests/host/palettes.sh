#!/usr/bin/env bash
# Lets each palette float, docks it again with the lists that it made meanwhile, and closes it: palettes.sh TARN FOLDER.
# Ends with the result of the program when that fails.
. "$(dirname "$0")/desktop.sh"

# The palette that floats beside the question about unsaved work doesn't take its keys away.
finish() {
  settle; type "QUIT "
  [ -z "${1:-}" ] || { settle; click 150 200; settle; xdotool key Left Left Return; }
  wait "$started" || exit $?
}
start
# Three have no room at the right: the one that was used longest ago folds up, until its heading is clicked.
type "TOOLPALETTESCLOSE VISUALSTYLES EXTERNALREFERENCES "; settle; xdotool mousemove 700 500; keep
click 1100 11; settle; xdotool mousemove 700 500; looksAsKept >/dev/null && { echo "Properties stay folded"; exit 1; }
type "VISUALSTYLES EXTERNALREFERENCES "; looksAsKept || { echo "Other palettes are folded"; exit 1; }
type "VISUALSTYLESCLOSE EXTERNALREFERENCESCLOSE PROPERTIESCLOSE RECTANG 0,0 90,90 "
while read -r open close sign; do
  settle; type "$open "; settle; click "$sign" 11; settle
  # Another entry, or what is selected, fills it anew.
  click 150 200; settle; click 150 230; settle; click 700 500; xdotool key Escape Escape ctrl+a; settle
  click 137 111; settle; click 1150 200; settle; click 700 500; xdotool key Escape Escape
  type "$close "
done <<END
TOOLPALETTES TOOLPALETTESCLOSE 167
QUICKCALC QCCLOSE 1247
EXTERNALREFERENCES EXTERNALREFERENCESCLOSE 1247
PROPERTIES PROPERTIESCLOSE 1247
LIGHTLIST LIGHTLISTCLOSE 1247
VISUALSTYLES VISUALSTYLESCLOSE 1247
END
type "VISUALSTYLES "; settle; click 1247 11; settle; click 150 200; settle; click 150 230  # it floats at the end
settle; click 700 500; xdotool key Escape; finish unsaved
start; click 700 500; xdotool key Escape; type "VISUALSTYLESCLOSE "; finish
start; click 700 500; xdotool key Escape; finish
