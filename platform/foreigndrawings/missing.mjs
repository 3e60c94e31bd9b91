// The package writes no entity whose class it doesn't know, and in older releases nothing of classes that were loaded
// apart. All that the file holds is counted here, so that nothing vanishes unsaid.
import { forEachObject, hexadecimal } from "./objects.mjs";
import { binaryBody, group, inGroups, objects, startOf, valueOf } from "./groups.mjs";

const mark = "\r\n  0\r\n";

// The handle of the object that begins behind this mark.
function handleAt(text, at) {
  const [, , , number, handle] = text.toString("latin1", at, at + 80).split("\r\n");
  return Number(number) === 5 ? handle : undefined;
}

function* marksFrom(text, section) {
  for (let at = startOf(text, section); (at = text.indexOf(mark, at + 1)) >= 0;) yield at;
}

// Of a color that has more than its number.
function exactLook(reader, object) {
  const { method, rgb, alpha_type: kind, alpha } =
    reader.dwg_dynapi_common_value(reader.dwg_object_to_entity_tio(object), "color").data;
  const exact = 0xc2;
  return (method === exact ? group(420, rgb & 0xffffff) : "") + (kind ? group(440, (kind << 24) + alpha) : "");
}

// The package may lose its way in a filled polygon: none is without an outline.
export const hasNoOutline = (groups) => !(valueOf(groups, 91) > 0);

// Those that the text lacks, with their handles.
export function missingObjects(reader, data, types, text, { taken }) {
  const written = new Set(), known = new Set(taken.map(({ object }) => object)), missing = [];
  for (const at of marksFrom(text, "TABLES")) written.add(handleAt(text, at));
  for (const { groups } of objects(text, "MPOLYGON")) if (hasNoOutline(groups)) written.delete(valueOf(groups, 5));
  const isMark = /^(BLOCK|ENDBLK|SEQEND)$/, isPart = /^(VERTEX.*|ATTRIB)$/; // of something else
  const ownerOf = (object) =>
    reader.dwg_object_entity_get_ownerhandle_object(reader.dwg_object_to_entity(object))?.absolute_ref ?? 0;
  forEachObject(reader, data, (object, kind) => {
    const isEntity = reader.dwg_object_to_entity(object) !== 0;
    if (kind === types.DWG_TYPE_TABLE || known.has(object)) return; // tables are counted apart
    const handle = hexadecimal(reader.dwg_obj_get_handle_value(object));
    if (written.has(handle)) return;
    const name = isEntity ? reader.dwg_object_get_dxfname(object) : "";
    if (isMark.test(name) || (isPart.test(name) && !written.has(hexadecimal(ownerOf(object))))) return;
    const firstClass = 500; // all others are tables and the like
    if (isEntity || reader.dwg_object_get_type(object) >= firstClass) missing.push({ object, kind, isEntity, handle });
  });
  return missing;
}

// What another text of the same drawing says of them. It is one of a newer release, whose line weights the file lacks.
function wholeIn(text, missing) {
  const wanted = new Set(missing.map(({ handle }) => handle)), found = new Map();
  for (const at of text ? marksFrom(text, "BLOCKS") : []) {
    const handle = handleAt(text, at);
    if (!wanted.has(handle)) continue;
    const groups = text.toString("latin1", at + 2, text.indexOf(mark, at + 1) + 2);
    found.set(handle, groups.replace(/^370\r\n.*\r\n/gm, ""));
  }
  return found;
}

// Entities to write beside the others, other objects as text, and how many of each class are lost. An entity comes as a
// proxy with the picture that the file has of it when there is nothing else, a surface with its body if that is known.
export function sortMissing(reader, data, types, missing, { order }, text, newerText, bodies) {
  const names = Array.from(objects(text, "CLASS"), ({ groups }) => valueOf(groups, 1)), firstClass = 500;
  const ownClasses = new Map();
  for (let i = reader.dwg_get_num_classes(data); i--;) {
    const { dxfname, cppname } = reader.dwg_get_class(data, i);
    ownClasses.set(dxfname, /^Ac(Db|Sh|Ds)/.test(cppname));
  }
  const whole = wholeIn(newerText, missing), entities = [], lost = {};
  let others = "";
  const lose = (name) => (lost[name] = (lost[name] ?? 0) + 1);
  for (const { object, kind, isEntity, handle } of missing) {
    const name = reader.dwg_object_get_dxfname(object);
    if (!isEntity) {
      others += whole.get(handle) ?? "";
      if (kind === types.DWG_TYPE_UNKNOWN_OBJ && !ownClasses.get(name)) lose("hidden");
      continue;
    }
    const picture = reader.dwg_entity_get_preview(object).data;
    if (order.has(object) && !whole.has(handle) && name.endsWith("SURFACE") && bodies.has(handle)) {
      const write = () => exactLook(reader, object) + binaryBody(bodies.get(handle));
      entities.push({ object, type: "SURFACE", write });
      continue;
    }
    if (!order.has(object) || !(whole.has(handle) || picture?.length)) {
      lose(name.replace(/\s/g, "_") || "?");
      continue;
    }
    const write = () =>
      exactLook(reader, object) + group(100, "AcDbProxyEntity") + group(90, 498) +
      group(91, firstClass + names.indexOf(name)) + group(160, picture.length) +
      inGroups(Buffer.from(picture));
    entities.push({ object, whole: whole.get(handle), write });
  }
  return { entities, others, lost };
}

// The package leaves out what it takes for newer than the release that it writes. That stands twice before the drawing,
// as the one to write and the one that was read; called when it begins to write.
export function writeAsNewer(reader, drawing, stack) {
  const words = new Uint32Array(reader.HEAPU8.buffer), release = words[drawing / 4];
  for (let at = drawing / 4 - 2; at >= stack / 4; --at) {
    if (words[at] !== release || words[at + 1] !== release) continue;
    words[at] = reader.Dwg_Version_Type.R_2000.value;
    return;
  }
}
