#!/usr/bin/python3
"""Reads the bodies of the regions in a DXF file with an independent reader: each must be one face with its loops."""
import sys
import ezdxf
from ezdxf.acis import api as acis

for region in ezdxf.readfile(sys.argv[1]).modelspace().query("REGION"):
    (body,) = acis.load(region.acis_data)
    (face,) = body.lump.shell.faces()
    print(len(list(face.loops())), "loops")
