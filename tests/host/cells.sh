#!/usr/bin/env bash
# Works on the cells of a table with a real mouse and keyboard: cells.sh TARN FOLDER, on a desktop of its own.
. "$(dirname "$0")/desktop.sh"

start
type "TOOLPALETTESCLOSE PROPERTIESCLOSE "; settle
# After the new table nothing is selected: what is typed is a command. Typing writes into a selected cell, Enter goes on
# below, and Esc leaves the cell selected.
type "-TABLE 3 3 "; click 300 200; settle; xdotool key Escape; settle; type "LINE "; settle; xdotool key Escape; settle
click 360 200; settle; click 360 215; settle; xdotool key Down; settle
type "Width"; xdotool key Return; settle; type "7"; xdotool key Return; settle; type "8"; xdotool key Return; settle
xdotool key Escape; settle
# What is typed in the next cell, too, replaces its text, whether an arrow or Enter leads there.
xdotool key Up Up Up; settle; type "Width"; xdotool key Down; settle; type "12"; xdotool key Return; settle; type "24"
xdotool key Return; settle; xdotool key Escape; settle
# Shift and an arrow extend the range. The copied cells go where the next click is, a drag selects what Delete empties.
xdotool key Up shift+Up; settle; xdotool key ctrl+c; settle; click 620 284; settle; xdotool key ctrl+v; settle
drag 650 284 750 284; settle; xdotool key Delete; settle
# The toolbar inserts a row above the selected cell, which stays selected, also when Esc keeps a text.
click 360 284; settle; click 328 15; settle; xdotool key Down Return; settle; type "6"; settle
xdotool key Escape; settle; xdotool key alt+k; settle; xdotool key Up; settle; type "5"; click 900 500; settle
# Esc leaves nothing selected: what is typed next is a command again.
xdotool key Escape; settle; click 360 200; settle; click 360 284; settle; xdotool key Escape; settle
type "SAVEAS "; window "Save As"; type "cells.dxf"; xdotool key Return; settle; type "QUIT "
wait
