#!/usr/bin/python3
"""Reads DXF files with an independent reader and lists what it finds wrong: audit.py FILE ..."""
import sys
import ezdxf

bad = 0
for path in sys.argv[1:]:
    try:
        auditor = ezdxf.readfile(path).audit()
        problems = auditor.errors + auditor.fixes
        # For each polyline of an R12 file the reader makes an end of its own before it comes to the one in the file.
        problems = [one for one in problems if not one.message.startswith("Deleted SEQEND") or "#None" not in one.message]
    except Exception as error:  # whatever the reader stumbles over is a fault of the file
        problems = [error]
    for problem in problems:
        print(f"{path}: {getattr(problem, 'message', repr(problem))}")
    bad += bool(problems)
sys.exit(bool(bad))
