// In drawings up to release 2000 each entity leads to the next one. Where one is damaged, the package would lose all
// behind it.
import { commonPlaces } from "./entities.mjs";
import { forEachObject } from "./objects.mjs";

const ends = [["first_entity", "last_entity"], ["first_vertex", "last_vertex"], ["first_attrib", "last_attrib"]];

// Where two lead to the same one, the second mostly leads back, and the package would go round for ever: it gets the one
// that knows it as the one before. Gives how many lead nowhere instead.
function openRings(links, firsts, refer, places) {
  const leading = new Map(Array.from(firsts, (object) => [object, undefined])), followers = new Map();
  for (const link of links) if (link.before) followers.set(link.before, link);
  const known = new Map(links.map((link) => [link.object, link]));
  let ends = 0;
  for (const link of links) {
    const next = known.get(link.after);
    if (!next) continue;
    if (!leading.has(link.after) && link.after !== link.object) {
      leading.set(link.after, link);
      continue;
    }
    const other = leading.get(link.after), isOtherWrong = other && next.before === link.object;
    const wrong = isOtherWrong ? other : link, right = followers.get(wrong.object);
    if (isOtherWrong) leading.set(link.after, link);
    refer(wrong.object, wrong.entity + places.next_entity, right);
    if (!right) ++ends;
  }
  return ends;
}

// Leads past those that it couldn't read; gives how many they are.
export function joinChains(reader, code, drawing) {
  const before = new Map(), after = new Map(), missing = new Set();
  const wordAt = (place) => new DataView(reader.HEAPU8.buffer).getUint32(place, true);
  const missingAt = (place) => {
    const reference = wordAt(place);
    if (!reference || wordAt(reference)) return 0; // it leads to an object, or nowhere
    const handle = Number(reader.dwg_ref_get_absref(reference));
    if (!handle || reader.dwg_ref_get_object(reference)) return 0;
    missing.add(handle);
    return handle;
  };
  let places, count = 0;
  const ofKinds = new Map(), broken = [], links = [], firsts = new Set();
  const objectAt = (place) => (wordAt(place) ? wordAt(wordAt(place)) : 0);
  forEachObject(reader, drawing, (object, kind) => {
    const entity = reader.dwg_object_to_entity(object);
    const item = entity ? reader.dwg_object_to_entity_tio(object) : reader.dwg_object_to_object_tio(object);
    if (!item) return;
    if (entity) {
      places ??= commonPlaces(reader, code, entity, item);
      const next = missingAt(entity + places.next_entity), previous = missingAt(entity + places.prev_entity);
      const link = { object, entity, previous, next, order: ++count };
      links.push({ object, entity, before: objectAt(entity + places.prev_entity),
                   after: objectAt(entity + places.next_entity) });
      if (next) before.set(next, link);
      if (previous) after.set(previous, link);
    }
    if (!ofKinds.has(kind)) {
      const offsets = ends.map((names) => names.map((name) => reader.dwg_dynapi_entity_field_offset(item, name)));
      ofKinds.set(kind, offsets.filter(([first]) => first >= 0));
    }
    for (const [first, last] of ofKinds.get(kind)) {
      firsts.add(objectAt(item + first));
      for (const [place, others] of [[item + first, after], [item + last, before]]) {
        const handle = missingAt(place);
        if (handle) broken.push({ object, place, handle, others });
      }
    }
  });

  const refer = (object, place, link) => {
    const handle = link && BigInt(reader.dwg_obj_get_handle_value(link.object));
    const reference = link ? reader.dwg_add_handleref(drawing, 4, handle, object) : 0;
    const words = new DataView(reader.HEAPU8.buffer);
    if (reference) words.setUint32(reference, link.object, true);
    words.setUint32(place, reference, true);
  };
  const ownerOf = ({ entity }) => {
    const reference = reader.dwg_object_entity_get_ownerhandle_object(entity);
    return `${reader.dwg_object_entity_get_entmode(entity)} ${reference?.absolute_ref ?? 0}`;
  };
  for (const link of before.values()) {
    // Where several are missing in a row, the one behind them doesn't know the first.
    const isNext = (one) => one.order > link.order && !before.has(one.previous) && ownerOf(one) === ownerOf(link);
    refer(link.object, link.entity + places.next_entity, after.get(link.next) ?? [...after.values()].find(isNext));
  }
  for (const { object, place, handle, others } of broken) {
    if (others.has(handle)) refer(object, place, others.get(handle));
  }
  return missing.size + openRings(links, firsts, refer, places);
}
