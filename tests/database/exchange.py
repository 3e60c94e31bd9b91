#!/usr/bin/python3
"""Exchanges drawings with an independent program.

exchange.py make FOLDER       writes a drawing with one entity of each kind, none with default values, per version
exchange.py compare FOLDER    tells what "X back.dxf" holds differently from "X.dxf"
"""
import pathlib
import sys

import ezdxf
from ezdxf.math import Vec2, Vec3
from ezdxf.sections.acdsdata import new_acds_data_section


def is_same(a, b):
    if isinstance(a, (int, float)) and isinstance(b, (int, float)):
        return abs(a - b) <= 1e-9 * max(1, abs(a), abs(b))
    if isinstance(a, str) and isinstance(b, str):
        return a.lower() == b.lower()
    if isinstance(a, (Vec2, Vec3)) or isinstance(b, (Vec2, Vec3)):
        return a is not None and b is not None and Vec3(a).isclose(Vec3(b), abs_tol=1e-9)
    if hasattr(a, "__iter__") and hasattr(b, "__iter__"):
        a, b = list(a), list(b)
        return len(a) == len(b) and all(map(is_same, a, b))
    return a == b


# What follows from other attributes, or may be left out and then has one and the same meaning.
DERIVED = {
    "MTEXT": {"rect_height", "rect_width", "rotation", "text_direction"},
    "SPLINE": {"flags", "extrusion"},
    "DIMENSION": {"actual_measurement"},
    "ARC_DIMENSION": {"actual_measurement", "start_angle", "end_angle"},
    "DIMSTYLE": {"dimjogang", "dimtxsty"},
    "LTYPE": {"description"},
    "VIEWPORT": {"grid_frequency", "id", "status"},
    "VERTEX": {"start_width", "end_width"},
}


def contents(entity):
    """What the entity holds beside its attributes."""
    kind = entity.dxftype()
    if kind == "LWPOLYLINE":
        return [entity.get_points("xyseb")]
    if kind == "SPLINE":
        return [entity.fit_points] if entity.fit_points else [entity.control_points, entity.knots, entity.weights]
    if kind == "MTEXT":
        return [entity.text, entity.ucs().ux]
    if kind == "LEADER":
        return [entity.vertices]
    if kind == "MLINE":
        return [[v.location for v in entity.vertices], [v.line_params for v in entity.vertices]]
    if kind == "HATCH":
        paths = []
        for path in entity.paths:
            paths.append([path.path_type_flags])
            if hasattr(path, "vertices"):
                paths.append(path.vertices)
            else:
                paths += [[v for v in edge.__dict__.values() if isinstance(v, (int, float, Vec2))] for edge in path.edges]
        lines = entity.pattern.lines if entity.pattern else []
        return [paths, [[line.angle, line.base_point, line.offset, line.dash_length_items] for line in lines]]
    if kind == "3DSOLID":
        return [list(entity.sab or entity.sat)]
    if kind == "XRECORD":
        return [[(tag.code, tag.value) for tag in entity.tags]]
    if kind == "POLYLINE":
        usual = entity.dxf.default_start_width, entity.dxf.default_end_width
        return [[(v.dxf.handle, v.dxf.get("start_width", usual[0]), v.dxf.get("end_width", usual[1])) for v in entity.vertices]]
    if kind == "INSERT":
        return [[attribute.dxf.handle for attribute in entity.attribs]]
    return []


def differences(a, b):
    names = set(a.dxf.all_existing_dxf_attribs()) | set(b.dxf.all_existing_dxf_attribs())
    if a.doc.dxfversion == "AC1009":  # has no such references: the reader makes them up
        names = {name for name in names if not name.endswith("_handle")}
    derived = {"owner", "paperspace"} | DERIVED.get(a.dxftype(), set())
    if a.dxftype() in ("TEXT", "ATTRIB", "ATTDEF") and (a.dxf.halign or a.dxf.valign):
        derived.add("insert")
    for name in sorted(names - derived):
        try:
            mine, theirs = a.dxf.get_default(name), b.dxf.get_default(name)
        except ezdxf.DXFError:
            continue
        if name.endswith(("angle", "rotation")) and mine is not None and theirs is not None:
            mine, theirs = mine % 360, theirs % 360
        if not is_same(mine, theirs) and (mine or theirs):
            yield f"{name}: {mine!r} became {theirs!r}"
    for mine, theirs in zip(contents(a), contents(b)):
        if not is_same(mine, theirs):
            yield f"{mine!r} became {theirs!r}"
    if a.has_xdata("SAMPLE") and a.get_xdata("SAMPLE") != (b.has_xdata("SAMPLE") and b.get_xdata("SAMPLE")):
        yield "extended data"


def compare(first, second):
    first, second = ezdxf.readfile(first), ezdxf.readfile(second)
    count = 0
    for what in (lambda doc: doc.header["$TDCREATE"], lambda doc: doc.header["$TDINDWG"] > 2, lambda doc: doc.header.custom_vars.properties):
        if not is_same(what(first), what(second)):
            count += 1
            print(f"header: {what(first)} became {what(second)}")
    for handle, entity in first.entitydb.items():
        kind = entity.dxftype()
        if first.dxfversion == "AC1009" and not (entity.dxf.hasattr("layer") or kind in ("LAYER", "STYLE", "DIMSTYLE")):
            continue  # was made up by the reader
        if kind in ("BLOCK", "ENDBLK", "SEQEND", "TABLE", "VPORT", "LAYOUT", "PLACEHOLDER", "DICTIONARYVAR"):
            continue
        if kind == "VISUALSTYLE" and first.dxfversion < "AC1024":
            continue  # the maker of the samples leaves most of it out
        other = second.entitydb.get(handle)
        found = ["is missing"] if other is None else [] if other.dxftype() == kind else [f"became {other.dxftype()}"]
        for difference in found or differences(entity, other):
            count += 1
            print(f"{kind} {handle} {difference}"[:300])
    return count


def make(path, version):
    doc = ezdxf.new(version, setup=True)
    doc.appids.add("SAMPLE")
    space = doc.modelspace()
    doc.header["$TDCREATE"], doc.header["$TDINDWG"] = 2450000.25, 2.5
    layer = doc.layers.add("Wände", color=3, linetype="DASHED")
    layer.off()
    at = {"layer": "Wände", "color": 5, "linetype": "DASHDOT", "ltscale": 2.5}
    tilted = {**at, "extrusion": (0, 0.6, 0.8), "thickness": 1.5}
    space.add_line((1, 2, 3), (4, 5, 6), dxfattribs=tilted).set_xdata("SAMPLE", [(1000, "text"), (1040, 2.5), (1010, (1, 2, 3)), (1071, 70000)])
    space.add_circle((1, 2, 3), 4, dxfattribs=tilted)
    space.add_arc((1, 2, 3), 4, 30, 300, dxfattribs=tilted)
    space.add_point((1, 2, 3), dxfattribs={**tilted, "angle": 30})
    space.add_solid([(0, 0), (3, 0), (0, 2), (3, 2)], dxfattribs=tilted)
    space.add_trace([(0, 0), (3, 0), (0, 2), (3, 2)], dxfattribs=tilted)
    space.add_3dface([(0, 0), (3, 0), (3, 2, 1), (0, 2)], dxfattribs={**at, "invisible": 5})
    space.add_text("Höhe %%c 你", dxfattribs={**tilted, "height": 3, "rotation": 20, "oblique": 10, "width": 0.8, "style": "OpenSans"}).set_pos((1, 2), align="MIDDLE_RIGHT")
    space.add_polyline2d([(0, 0, 0.1, 0.2, 1), (5, 0, 0, 0, 0), (5, 5, 0, 0, -0.5)], format="xyseb", close=True, dxfattribs=tilted)
    space.add_polyline3d([(0, 0, 1), (5, 0, 2), (5, 5, 3)], dxfattribs=at)
    mesh = space.add_polymesh((3, 3), dxfattribs=at)
    mesh.set_mesh_vertex((1, 1), (1, 2, 3))
    face = space.add_polyface(dxfattribs=at)
    face.append_faces([[(0, 0, 0), (1, 0, 0), (1, 1, 1)], [(0, 0, 0), (1, 0, 0), (1, 1, 0), (0, 1, 0)]])
    block = doc.blocks.new("Tür", base_point=(1, 1))
    block.add_line((0, 0), (1, 0), dxfattribs={"layer": "0", "color": 0})
    block.add_attdef("NR", (0.5, 0.5), dxfattribs={"prompt": "Number", "text": "1", "height": 0.3, "flags": 8})
    insert = space.add_blockref("Tür", (3, 4, 5), dxfattribs={**at, "xscale": 2, "yscale": -1, "zscale": 3, "rotation": 45})
    insert.add_attrib("NR", "17", (3, 4), dxfattribs={"height": 0.3, "rotation": 45, "layer": "Wände"})
    space.add_blockref("Tür", (0, 0), dxfattribs={"row_count": 2, "column_count": 3, "row_spacing": 4, "column_spacing": 5})
    space.add_linear_dim(base=(0, 5), p1=(0, 0), p2=(4, 1), angle=30, override={"dimtad": 2}).render()
    space.add_aligned_dim(p1=(0, 0), p2=(4, 1), distance=2).render()
    space.add_radius_dim(center=(0, 0), radius=3, angle=45).render()
    space.add_diameter_dim(center=(0, 0), radius=3, angle=45).render()
    space.add_angular_dim_2l(base=(3, 1), line1=((1, 0), (5, 0)), line2=((1, 1), (4, 4))).render()
    space.add_angular_dim_3p(base=(3, 3), center=(0, 0), p1=(4, 0), p2=(0, 4)).render()
    space.add_ordinate_y_dim((3, 2), offset=(2, 1), origin=(1, 1)).render()
    if version != "R12":
        space.add_ellipse((1, 2, 3), major_axis=(4, 1, 0), ratio=0.5, start_param=1, end_param=5, dxfattribs=at)
        space.add_lwpolyline([(0, 0, 0.1, 0.2, 1), (5, 0), (5, 5, 0, 0, -0.5)], close=True, dxfattribs={**tilted, "elevation": 4})
        spline = space.add_open_spline([(0, 0, 0), (1, 2, 0), (3, 1, 1), (4, 4, 0), (6, 0, 0)], degree=3, dxfattribs=at)
        spline.weights = [1, 2, 1, 0.5, 1]
        space.add_spline([(0, 0), (1, 2), (3, 1), (4, 4)], dxfattribs=at)
        space.add_mtext("One\\PTwo {\\H2x;three}" + " and so on" * 40, dxfattribs={**at, "char_height": 2, "width": 30, "attachment_point": 5, "rotation": 15, "style": "OpenSans"}).set_location((1, 2, 3))
        space.add_ray((1, 2, 3), (0.6, 0.8, 0), dxfattribs=at)
        space.add_xline((1, 2, 3), (0.6, 0.8, 0), dxfattribs=at)
        hatch = space.add_hatch(color=2, dxfattribs={"layer": "Wände"})
        hatch.set_pattern_fill("ANSI33", scale=0.5, angle=15)
        hatch.paths.add_polyline_path([(0, 0), (10, 0, 0.5), (10, 10), (0, 10)], is_closed=True)
        edges = hatch.paths.add_edge_path()
        edges.add_line((2, 2), (4, 2))
        edges.add_arc((4, 4), 2, -90, 90)
        edges.add_ellipse((3, 6), (1, 0), 0.5, 0, 180)
        edges.add_line((2, 6), (2, 2))
        space.add_mline([(0, 0), (5, 0), (5, 5)], close=True, dxfattribs={**at, "scale_factor": 2, "justification": 1})
        space.add_arc_dim_3p(base=(3, 3), center=(0, 0), p1=(4, 0), p2=(0, 4)).render()
        space.new_entity("TOLERANCE", {**at, "dimstyle": "EZDXF", "insert": (1, 2, 3), "content": r"{\Fgdt;j}%%v0.1%%vA", "x_axis_vector": (0.6, 0.8, 0)})
        space.add_leader([(0, 0), (3, 3), (5, 3)], dxfattribs=at)
        image = doc.add_image_def("picture.png", size_in_pixel=(640, 480), name="picture")
        space.add_image(image, insert=(2, 1), size_in_units=(6.4, 4.8), rotation=30, dxfattribs=at)
        doc.groups.new("Paar", description="Two").extend(list(space)[:2])
        doc.layout("Layout1").add_viewport((5, 5), (4, 3), (1, 1), 10).dxf.flags = 0x89420  # isometric grid, right side
        doc.rootdict.add_xrecord("SAMPLE_DATA").reset([(1, "text"), (40, 1.5), (10, (1, 2, 3)), (102, "{A"), (90, -5), (102, "}")])
        solid = space.add_3dsolid(dxfattribs=at)
        if version == "R2018":
            doc.acdsdata = new_acds_data_section(doc)
            solid.sab = b"ACIS BinaryFile" + bytes(range(256)) * 3
        else:
            solid.sat = ["400 0 1 0", "some text", "x" * 300]
        body = space.add_mesh(dxfattribs=at)
        with body.edit_data() as data:
            data.vertices = [(0, 0, 0), (1, 0, 0), (1, 1, 0), (0, 1, 1)]
            data.faces = [[0, 1, 2, 3]]
    if version == "R2018":
        doc.header.custom_vars.append("Bauherr", "Müller")
    doc.saveas(path)


if __name__ == "__main__":
    folder = pathlib.Path(sys.argv[2])
    if sys.argv[1] == "make":
        for version in ("R12", "R2000", "R2018"):
            make(folder / f"{version}.dxf", version)
    else:
        pairs = [(str(back).replace(" back", ""), back) for back in sorted(folder.glob("* back.dxf"))]
        sys.exit(not pairs or sum(compare(*pair) for pair in pairs) > 0)
