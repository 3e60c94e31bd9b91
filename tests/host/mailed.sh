#!/usr/bin/env bash
# Takes each place that is offered for what comes of a drawing in a mail: mailed.sh TARN FOLDER.
. "$(dirname "$0")/desktop.sh"
mkdir tmp; export TMPDIR=$HOME/tmp

start
type "OPEN "; window "Open"; type ".cache/mail/plan.dxf"; xdotool key Return; window "plan.dxf .*"
type "EXPORTPDF "; window "Save As PDF"; xdotool key Return; settle
type "ETRANSMIT "; window "Transmittal - Save changes"; xdotool key alt+s
window "Save Drawing As"; xdotool key Return
window "Create Transmittal"; xdotool key Escape; settle
type "QUIT "
wait "$started"
