// Most of a drawing are lines, arcs and the like, and the package takes long to write them: here they are written from
// its memory. Those that have more to tell than usual are left to it.
import { forEachObject, hexadecimal, typeAt } from "./objects.mjs";
import { objects, ownerOf, startOf, valueOf } from "./groups.mjs";
import { hidden } from "./strings.mjs";

const group = (number, value) => `${number}\r\n${value}\r\n`;
const unless = (usual, number, value) => (value === usual ? "" : group(number, value));
const degrees = (radians) => (radians * 180) / Math.PI;

// The values of one item after the other, by the places of their names.
class Values {
  constructor(reader, places) {
    this.reader = reader;
    this.places = places;
  }
  of(item) {
    const { buffer } = this.reader.HEAPU8; // another one when the package has taken more memory
    if (this.bytes?.buffer !== buffer) {
      this.bytes = Buffer.from(buffer);
      [this.shorts, this.words, this.reals] = [Int16Array, Uint32Array, Float64Array].map((kind) => new kind(buffer));
    }
    this.item = item;
    return this;
  }
  byte = (name) => this.bytes[this.item + this.places[name]];
  short = (name) => this.shorts[(this.item + this.places[name]) / 2];
  word = (name) => this.words[(this.item + this.places[name]) / 4];
  real = (name, i = 0) => this.reals[(this.item + this.places[name]) / 8 + i];
  reference = (name) => (this.word(name) ? this.reader.dwg_ref_get_absref(this.word(name)) : 0);
  text(name) {
    const begin = this.word(name);
    return this.bytes.subarray(begin, this.bytes.indexOf(0, begin)).map(hidden).latin1Slice();
  }
  // Reals of a list: so many for each place.
  list(name, count, each) {
    const begin = this.word(name) / 8, end = begin + this.word(count) * each;
    return this.reals.subarray(begin, end);
  }
  hasList(name, count, each) {
    const first = this.word(name) / 8, length = this.word(count) * each;
    return !length || (first && first + length <= this.reals.length);
  }
  point = (number, name, height = this.real(name, 2)) =>
    group(number, this.real(name)) + group(number + 10, this.real(name, 1)) + group(number + 20, height);
  direction() {
    const isUsual = !this.real("extrusion") && !this.real("extrusion", 1) && this.real("extrusion", 2) >= 0;
    return unless(0, 39, this.real("thickness")) + (isUsual ? "" : this.point(210, "extrusion"));
  }
}

// What is asked of each kind, and its groups. Texts of later releases are in other letters: the package writes them.
const kinds = {
  LINE: {
    fields: ["start", "end", "thickness", "extrusion"],
    write: (of) => of.point(10, "start") + of.point(11, "end") + of.direction(),
  },
  POINT: {
    fields: ["x", "thickness", "extrusion", "x_ang"],
    write: (of) => of.point(10, "x") + unless(0, 50, degrees(of.real("x_ang"))) + of.direction(),
  },
  CIRCLE: {
    fields: ["center", "radius", "thickness", "extrusion"],
    write: (of) => of.point(10, "center") + group(40, of.real("radius")) + of.direction(),
  },
  ARC: {
    fields: ["center", "radius", "thickness", "extrusion", "start_angle", "end_angle"],
    write: (of) => of.point(10, "center") + group(40, of.real("radius")) + group(50, degrees(of.real("start_angle"))) +
                   group(51, degrees(of.real("end_angle"))) + of.direction(),
  },
  LWPOLYLINE: {
    fields: ["flag", "const_width", "elevation", "thickness", "extrusion", "num_points", "points", "num_bulges",
             "bulges", "num_vertexids", "num_widths", "widths"],
    isUsual: (of) => !of.word("num_vertexids") && of.hasList("points", "num_points", 2) &&
                     of.hasList("bulges", "num_bulges", 1) && of.hasList("widths", "num_widths", 2),
    write(of) {
      const closed = 512, continuous = 256, flag = of.short("flag");
      const points = of.list("points", "num_points", 2), bulges = of.list("bulges", "num_bulges", 1);
      const widths = of.list("widths", "num_widths", 2);
      let all = group(90, points.length / 2) + group(70, (flag & closed ? 1 : 0) + (flag & continuous ? 128 : 0)) +
                unless(0, 43, of.real("const_width")) + unless(0, 38, of.real("elevation")) + of.direction();
      for (let i = 0; 2 * i < points.length; ++i) {
        all += group(10, points[2 * i]) + group(20, points[2 * i + 1]) +
               (2 * i < widths.length ? group(40, widths[2 * i]) + group(41, widths[2 * i + 1]) : "") +
               (i < bulges.length ? unless(0, 42, bulges[i]) : "");
      }
      return all;
    },
  },
  INSERT: {
    fields: ["ins_pt", "scale", "rotation", "extrusion", "has_attribs", "block_header"],
    isUsual: (of) => !of.byte("has_attribs"),
    write: (of, names) => group(2, names.BLOCK.get(of.reference("block_header")) ?? "") + of.point(10, "ins_pt") +
                          [0, 1, 2].map((i) => unless(1, 41 + i, of.real("scale", i))).join("") +
                          unless(0, 50, degrees(of.real("rotation"))) +
                          (of.real("extrusion", 2) < 1 ? of.point(210, "extrusion") : ""),
  },
  TEXT: {
    isOnlyOld: true,
    fields: ["elevation", "ins_pt", "alignment_pt", "extrusion", "thickness", "oblique_angle", "rotation", "height",
             "width_factor", "text_value", "generation", "horiz_alignment", "vert_alignment", "style"],
    write(of, names) {
      const across = of.short("horiz_alignment"), up = of.short("vert_alignment"), height = of.real("elevation");
      return of.point(10, "ins_pt", height) + group(40, of.real("height")) + group(1, of.text("text_value")) +
        unless(0, 50, degrees(of.real("rotation"))) + unless(1, 41, of.real("width_factor")) +
        unless(0, 51, degrees(of.real("oblique_angle"))) +
        group(7, names.STYLE.get(of.reference("style")) ?? "Standard") +
        unless(0, 71, of.short("generation")) + unless(0, 72, across) + unless(0, 73, up) +
        (across || up ? of.point(11, "alignment_pt", height) : "") + of.direction();
    },
  },
};

// What all entities have. The first ones are zero for nearly all.
const extras = ["num_eed", "num_reactors", "plotstyle_flags", "material_flags", "shadow_flags", "preview_exists",
                "has_ds_data"];
const numbers = [...extras, "color", "linewt", "invisible", "ltype_flags", "ltype_scale", "entmode"];
const references = ["layer", "ltype", "xdicobjhandle", "next_entity", "prev_entity"];

// Where these stand: each is set in an entity, looked for and put back.
export function commonPlaces(reader, code, entity, item) {
  const size = 256, room = 64, value = code.malloc(room), reference = code.calloc(1, room);
  const placeOf = (name, find) => {
    const before = reader.HEAPU8.slice(entity, entity + size);
    reader.dwg_dynapi_common_set_value(item, name, value, false);
    const place = find(Buffer.from(reader.HEAPU8.slice(entity, entity + size)), before);
    reader.HEAPU8.set(before, entity);
    return [name, place];
  };
  reader.HEAPU8.fill(0xa5, value, value + room);
  const places = numbers.map((name) => placeOf(name, (now, before) => now.findIndex((byte, i) => byte !== before[i])));
  const address = Buffer.from(Uint32Array.of(reference).buffer);
  reader.HEAPU8.set(address, value);
  places.push(...references.map((name) => placeOf(name, (now) => now.indexOf(address))));
  code.free(value), code.free(reference);
  return Object.fromEntries(places);
}

const colorNumber = (common) => common.shorts[(common.item + common.places.color) / 2];
const lineWeights = [0, 5, 9, 13, 15, 18, 20, 25, 30, 35, 40, 50, 53, 60, 70, 80, 90, 100, 106, 120, 140, 158, 200,
                     211];

// A color of another kind, or a transparent one, has more than its number.
function hasPlainColor(common) {
  const start = common.item + common.places.color, lastKind = 0x1f, size = 9; // words
  if (common.shorts[start / 2 + 1] > lastKind || common.shorts[start / 2 + 1] < 0) return false;
  for (let i = 2; i < size; ++i) if (common.words[start / 4 + i]) return false;
  return true;
}

function isUsual(common) {
  const byLayer = 29, weight = common.byte("linewt");
  for (const name of extras) if (common.byte(name)) return false;
  return hasPlainColor(common) && (weight === byLayer || weight < lineWeights.length) &&
         !common.reference("xdicobjhandle");
}

// Takes them out of the drawing, so that the package passes over them.
export function takeEntities(reader, code, drawing, types, version) {
  const known = new Map(), taken = [], order = new Map(), places = new Map();
  const first = 15, firstWithOtherLetters = 21; // before 15 some of their values were missing
  for (const [name, kind] of Object.entries(kinds)) {
    const last = kind.isOnlyOld ? firstWithOtherLetters : Infinity;
    if (version >= first && version < last) known.set(types["DWG_TYPE_" + name], { name, kind });
  }
  let common;
  const take = (object, of, entity, item) => {
    if (!isUsual(common.of(entity)) || of.kind.isUsual?.(of.values.of(item)) === false) return false;
    const { place, owner } = order.get(object);
    return taken.push({ object, place, owner: common.byte("entmode") ? 0 : owner, of });
  };
  const isKnown = (of, entity, item) => {
    common ??= new Values(reader, commonPlaces(reader, code, entity, item));
    const placeOf = (field) => [field, reader.dwg_dynapi_entity_field_offset(item, field)];
    of.values ??= new Values(reader, Object.fromEntries(of.kind.fields.map(placeOf)));
    return [common, of.values].every(({ places }) => !Object.values(places).includes(-1));
  };
  const most = reader.dwg_get_num_objects(drawing); // a damaged drawing may lead in circles
  forEachObject(reader, drawing, (header, type) => {
    if (type !== types.DWG_TYPE_BLOCK_HEADER) return;
    const owner = hexadecimal(reader.dwg_obj_get_handle_value(header));
    let object = reader.get_first_owned_entity(header);
    for (; object && order.size < most; object = reader.get_next_owned_entity(header, object)) {
      if (order.has(object)) return;
      order.set(object, { place: order.size, owner });
    }
  });
  let last = 0;
  forEachObject(reader, drawing, (object, type) => {
    const of = order.has(object) && known.get(type);
    const entity = of && reader.dwg_object_to_entity(object), item = entity && reader.dwg_object_to_entity_tio(object);
    if (item && !of.values && !isKnown(of, entity, item)) known.delete(type);
    last = order.get(object)?.place ?? last; // some stand in no list
    if (item && known.has(type) && take(object, of, entity, item)) return;
    places.set(hexadecimal(reader.dwg_obj_get_handle_value(object)), last + (order.has(object) ? 0 : 0.5));
  });
  taken.sort((a, b) => a.place - b.place);
  const words = new Uint32Array(reader.HEAPU8.buffer);
  for (const one of taken) one.type = words[(one.object + typeAt) / 4];
  for (const { object } of taken) words[(object + typeAt) / 4] = types.DWG_TYPE_BLOCK_CONTROL;
  return { reader, code, common, order, taken, places };
}

export function putBack(reader, { taken }) {
  const words = new Uint32Array(reader.HEAPU8.buffer);
  for (const { object, type } of taken) words[(object + typeAt) / 4] = type;
}

function namesIn(text) {
  const names = { BLOCK: new Map(), LAYER: new Map(), LTYPE: new Map(), STYLE: new Map() };
  const [tables, blocks] = ["BLOCKS", "ENTITIES"].map((section) => text.subarray(0, startOf(text, section)));
  for (const [type, ofType] of Object.entries(names)) {
    for (const { groups } of objects(type === "BLOCK" ? blocks : tables, type)) {
      ofType.set(parseInt(type === "BLOCK" ? ownerOf(groups) : valueOf(groups, 5), 16), valueOf(groups, 2));
    }
  }
  return names;
}

function linetype(common, names) {
  const kind = common.byte("ltype_flags"), byBlock = 1, continuous = 2;
  return !kind ? undefined : kind === byBlock ? "BYBLOCK" : kind === continuous ? "CONTINUOUS" :
    names.LTYPE.get(common.reference("ltype"));
}

function written({ object, owner, whole, of: { name, kind, values, marker = "" } }, reader, common, names) {
  if (whole) return whole;
  const byLayer = 256, onSheet = 1;
  common.of(reader.dwg_object_to_entity(object)), values?.of(reader.dwg_object_to_entity_tio(object));
  return group(0, name) + group(5, hexadecimal(reader.dwg_obj_get_handle_value(object))) +
    (owner ? group(330, owner) : "") + marker + (common.byte("entmode") === onSheet ? group(67, 1) : "") +
    group(8, names.LAYER.get(common.reference("layer")) ?? 0) +
    unless(undefined, 6, linetype(common, names)) + unless(byLayer, 62, colorNumber(common)) +
    unless(undefined, 370, lineWeights[common.byte("linewt")]) + unless(1, 48, common.real("ltype_scale")) +
    unless(0, 60, common.short("invisible")) + kind.write(values, names);
}

// Gives those that the package left out their places among the others.
export function addMissing(entities, missing) {
  const { reader, code, order, taken } = entities;
  for (const { object, whole, write, type = "ACAD_PROXY_ENTITY" } of missing) {
    const entity = reader.dwg_object_to_entity(object), { place, owner } = order.get(object);
    entities.common ??= new Values(reader, commonPlaces(reader, code, entity, reader.dwg_object_to_entity_tio(object)));
    const isInBlock = !entities.common.of(entity).byte("entmode");
    const of = { name: type, kind: { write }, marker: group(100, "AcDbEntity") };
    taken.push({ object, place, owner: isInBlock ? owner : 0, whole, of });
  }
  if (missing.length) taken.sort((a, b) => a.place - b.place);
}

// Puts them into the package's text, each in its block and behind what stood before it.
export function writeEntities(text, { reader, common, taken, places }, edit) {
  const names = namesIn(text), owners = new Map(), parts = new Set(["VERTEX", "ATTRIB", "SEQEND"]);
  for (const one of taken) owners.has(one.owner) ? owners.get(one.owner).push(one) : owners.set(one.owner, [one]);
  const next = new Map();
  const writeUntil = (owner, place, at) => {
    const all = owners.get(owner) ?? [], first = next.get(owner) ?? 0;
    let last = first;
    while (last < all.length && all[last].place < place) ++last;
    next.set(owner, last);
    const write = (output) => {
      for (let i = first; i < last; ++i) output.add(written(all[i], reader, common, names));
    };
    if (last > first) edit(at, at, write);
  };
  const mark = "\r\n  0\r\n";
  let owner, at = startOf(text, "BLOCKS");
  while ((at = text.indexOf(mark, at + 1)) >= 0) {
    const begin = at + 2, head = text.toString("latin1", begin, begin + 80), [, type, , handle] = head.split("\r\n");
    const isLast = type === "ENDSEC" && owner === 0;
    if (type === "BLOCK") owner = ownerOf(text.toString("latin1", begin, text.indexOf(mark, begin)));
    else if (type === "SECTION") owner = 0;
    else if (type === "ENDBLK" || type === "ENDSEC") writeUntil(owner, Infinity, begin), (owner = undefined);
    else if (!parts.has(type)) writeUntil(owner, places.get(handle) ?? 0, begin);
    if (isLast) break;
  }
}
