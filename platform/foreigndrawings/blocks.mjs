// The package goes through all objects to write the blocks. Of each it counts what stands between the first vertex or
// attribute of an entity and their end, and passes over so many objects: in some drawings those are other blocks.
import { forEachObject, hexadecimal, typeAt } from "./objects.mjs";
import { objects, ownerOf, valueOf } from "./groups.mjs";

// When the text lacks some: where all of them are among the objects, and what room each needs behind it.
export function blocksToRepeat(reader, data, types, text) {
  const names = new Map(), places = new Map(), owners = new Map(), spans = new Map(), rooms = new Map();
  for (const { groups } of objects(text, "BLOCK")) names.set(ownerOf(groups), valueOf(groups, 2));
  let index = -1, isAnyMissing = false, isDamaged = false;
  const handleOf = (object) => hexadecimal(reader.dwg_object_get_handle_object(object).value);
  forEachObject(reader, data, (object, kind) => {
    ++index;
    if (kind !== types.DWG_TYPE_BLOCK_HEADER) return;
    const name = names.get(handleOf(object));
    isAnyMissing ||= name === undefined;
    isDamaged ||= !reader.get_first_owned_block(object); // the package would look for it forever
    if (!/^\*(model|paper)_space$/i.test(name)) places.set(handleOf(object), index); // these are written apart
  });
  if (!isAnyMissing || isDamaged) return [];

  const parts = ["VERTEX_2D", "VERTEX_3D", "VERTEX_MESH", "VERTEX_PFACE", "VERTEX_PFACE_FACE", "ATTRIB", "SEQEND"];
  const partTypes = new Set(parts.map((name) => types["DWG_TYPE_" + name]));
  index = -1;
  forEachObject(reader, data, (object, kind) => {
    ++index;
    const entity = reader.dwg_object_to_entity(object);
    const reference = entity && reader.dwg_object_entity_get_ownerhandle_object(entity)?.absolute_ref;
    if (!reference) return;
    const owner = hexadecimal(reference);
    if (!partTypes.has(kind)) return owners.set(handleOf(object), owner);
    if (!spans.has(owner)) spans.set(owner, { first: index });
    spans.get(owner).last = index;
  });
  for (const [owner, { first, last }] of spans) {
    const block = owners.get(owner), some = 2; // are counted twice
    if (places.has(block)) rooms.set(block, (rooms.get(block) ?? 0) + some * (last - first + 1));
  }
  return [...places].map(([handle, place]) => ({ place, room: rooms.get(handle) ?? 0 }));
}

// Called when the package has read the drawing again and begins to write it: gives it a longer list of objects, with
// the blocks behind all others and room between them. Gives what puts the old list back.
export function repeatBlocks(reader, drawing, types, blocks, allocate) {
  const nothing = () => {}, size = 16384;
  const words = () => new Uint32Array(reader.HEAPU8.buffer);
  const count = reader.dwg_get_num_objects(drawing), first = reader.dwg_get_object(drawing, 0);
  const objectSize = reader.dwg_get_object(drawing, 1) - first;
  const list = words().indexOf(first, drawing / 4), number = words().lastIndexOf(count, list);
  if (list < 0 || list * 4 > drawing + size || number * 4 < drawing) return nothing;

  const most = 4e6; // objects, with 128 bytes each
  if (blocks.reduce((sum, { room }) => sum + room + 1, count) > most) return nothing;
  let filler = 0; // one that stands in no part of the text
  while (reader.dwg_object_get_fixedtype(reader.dwg_get_object(drawing, filler)) !== types.DWG_TYPE_BLOCK_CONTROL) {
    if (++filler === count) return nothing;
  }
  const more = blocks.flatMap(({ place, room }) => [place, ...Array(room).fill(filler)]);
  const longer = allocate((count + more.length) * objectSize), memory = reader.HEAPU8;
  if (!longer) return nothing;
  const copy = (from, to, number = 1) =>
    memory.copyWithin(longer + to * objectSize, first + from * objectSize, first + (from + number) * objectSize);
  copy(0, 0, count);
  more.forEach((place, i) => copy(place, count + i));
  const another = types.DWG_TYPE_BLOCK_CONTROL; // so that it is passed over, and still found by others
  for (const { place } of blocks) words()[(longer + place * objectSize + typeAt) / 4] = another;
  const set = (place, length) => ((words()[list] = place), (words()[number] = length));
  set(longer, count + more.length);
  return () => set(first, count);
}
