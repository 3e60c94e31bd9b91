#!/usr/bin/env bash
# Solids in the window: shaded.sh TARN FOLDER, on a desktop of its own.
. "$(dirname "$0")/desktop.sh"

cat >model.txt <<'END'
BOX 0,0,0 100,60 40
BOX 150,0,0 200,60 90
SECTIONPLANE 30,-10 30,80
VPOINT -1,-1,0.8
VSCURRENT C
VIEW
choose 5025 Current
choose Perspective On
ok
ZOOM E
-VIEW S Eye
VIEW
choose 5025 Current
choose Perspective Off
ok
VSCURRENT 2
ZOOM E
END
"$tarn" --profile settings --script model.txt --save model.dxf >/dev/null && mv model.dxf model.dwt
start model.dwt
type "TOOLPALETTESCLOSE PROPERTIESCLOSE "
# A section cuts all solids at once, not only where its plane is.
keep; type "LIVESECTION 30,-10,0 "
! looksAsKept >/dev/null || { echo "Nothing was cut"; exit 1; }
keep; type "REGEN "
looksAsKept || { echo "REGEN changed the picture"; exit 1; }
# A shaded view comes to rest when it is smooth, also in perspective.
keep; type "-VIEW R Eye "
! looksAsKept >/dev/null || { echo "The view was not restored"; exit 1; }
kill "$program"
wait
