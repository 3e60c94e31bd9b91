// Of drawings up to release 12 the package takes four times as long for twice the objects. Large ones are given to it
// in parts: some of the objects each time, behind the file's header.
import { forEachObject } from "./objects.mjs";

const most = 500; // objects in a part
const places = 0x14, placesSize = 24, sizeBits = 0x3fffffff, ofBlocks = 0x40000000;

// Where the objects lie, and what their addresses are marked with: those of the drawing, of blocks, and changed ones.
function sectionsOf(file) {
  const [begin, end, blocks, blocksSize, changed, changedSize] =
    Array.from({ length: placesSize / 4 }, (_, i) => file.readUInt32LE(places + 4 * i));
  return [{ begin, end, mark: 0 }, { begin: blocks, end: blocks + (blocksSize & sizeBits), mark: ofBlocks },
          { begin: changed, end: changed + (changedSize & sizeBits), mark: 0 }];
}

function partsOf(file, section, jumpSize) {
  const parts = [], jump = 18, least = 4, end = Math.min(section.end, file.length);
  for (let begin = section.begin, at = begin, count = 1; at + least < end; ++count) {
    const size = (file[at] & 127) === jump ? jumpSize : file.readUInt16LE(at + 2);
    at = size < least ? end : Math.min(at + size, end); // of a damaged one the package finds out how far it comes
    if (count < most && at + least < end) continue;
    parts.push({ section, begin, end: at, count });
    begin = at, count = 0;
  }
  return parts;
}

// Gives the parts that the package read, and leaves its file with the last of each section, as it looks for their ends;
// none for a small drawing.
export function readInParts(reader, file, version) {
  const hasSections = version >= 1 && file.length > places + placesSize, sections = hasSections ? sectionsOf(file) : [];
  const hasMarks = version >= 9, jumpSize = hasMarks ? 10 : 8; // with a sum, as all objects since release 11
  const parts = sections.map((section) => partsOf(file, section, jumpSize)), all = parts.flat();
  if (all.length <= sections.length) return [];
  const write = (bytes, numbers) => {
    numbers.forEach((number, i) => bytes.writeUInt32LE(number, places + 4 * i));
    reader.FS.writeFile("drawing", bytes);
  };
  // Behind a part it must not go on to the tables, which aren't there: release 11 misses the mark that ends a section,
  // those before stop at a kind that they don't know.
  const unknown = Buffer.alloc(64, 127), markSize = 16, { begin } = sections[0];
  for (const part of all) {
    const end = begin + part.end - part.begin + (hasMarks ? 0 : 1);
    write(Buffer.concat([file.subarray(0, begin), file.subarray(part.begin, part.end), unknown]),
          [begin, end, end, 0, end, 0]);
    Object.assign(part, { first: begin, data: reader.dwg_read_file("drawing").data });
  }
  const rest = Buffer.from(file), begins = sections.map(({ begin }, i) => parts[i].at(-1)?.begin ?? begin);
  if (hasMarks) sections.forEach(({ begin }, i) => file.copy(rest, begins[i] - markSize, begin - markSize, begin));
  const [first, blocks, changed] = begins, ends = sections.map(({ end }) => end);
  write(rest, [first, ends[0], blocks, ends[1] - blocks, changed, ends[2] - changed]);
  return all;
}

const addressOf = (reader, object) => new Uint32Array(reader.HEAPU8.buffer, object, 2)[1];

// How many objects of the parts the package couldn't read.
export function countDamaged(reader, parts) {
  let count = 0;
  forEachOfParts(reader, parts, (object) => (count -= reader.dwg_object_to_entity(object) ? 1 : 0));
  return Math.max(0, parts.reduce((sum, part) => sum + part.count, count)); // behind a wrong size it may find more
}

// Calls take(object, kind, address, place in its section) for each object of a drawing, or of its parts, if it has any.
export function forEachOfAll(reader, drawing, parts, take) {
  forEachObject(reader, drawing, (object, kind) => {
    const address = addressOf(reader, object);
    if (!parts.length || !address || !reader.dwg_object_to_entity(object)) take(object, kind, address);
  });
  forEachOfParts(reader, parts, take);
}

function forEachOfParts(reader, parts, take) {
  for (const { data, section, begin, first } of parts) {
    const shift = begin - first + section.mark;
    forEachObject(reader, data, (object, kind) => {
      const address = addressOf(reader, object);
      if (address >= first) take(object, kind, address + shift, address + shift - section.begin);
    });
  }
}
