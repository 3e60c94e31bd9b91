// In drawings of release 11 and 12 each section stands between two marks. One wrong byte in a mark, or in what the
// header says of the places, and the package refuses all of the file: each is mended by the other.
const markSize = 16;

// The package knows them, one behind the other.
function marksIn(memory) {
  const known = Buffer.from("cf7b1f23fdde38a95f7c68b84e6d335f", "hex"), between = 6, count = 28;
  const first = memory.indexOf(known) + between * markSize, place = (i) => first + i * markSize;
  return Array.from({ length: count }, (_, i) => Buffer.from(memory.subarray(place(i), place(i + 1))));
}

// The place of each mark, of which a damaged one stands beside that of the next or last section.
function placesOf(file, marks, firstObject) {
  const isLike = (mark, at) => at >= 0 && mark.filter((byte, i) => file[at + i] === byte).length > markSize / 2;
  const places = marks.map((mark) => file.indexOf(mark));
  places.forEach((found, i) => {
    if (found >= 0) return;
    const beside = i === 0 ? firstObject - markSize : i % 2 ? places[i + 1] - markSize : places[i - 1] + markSize;
    if (isLike(marks[i], beside)) places[i] = beside;
  });
  return places;
}

// Changes the file; tells whether anything was wrong.
export function mendHeader(file, memory) {
  const places = 0x14, tables = 0x2c, tableSize = 10;
  const sizeBits = 0x3fffffff, ofBlocks = 0x40000000, ofChanged = 0x80000000;
  const marks = marksIn(memory), at = placesOf(file, marks, file.readUInt32LE(places));
  if (at.includes(-1)) return false;
  let isDamaged = false;
  const set = (place, size, value) => {
    if (file.readUIntLE(place, size) === value) return;
    file.writeUIntLE(value, place, size);
    isDamaged = true;
  };
  marks.forEach((mark, i) => {
    if (mark.equals(file.subarray(at[i], at[i] + markSize))) return;
    mark.copy(file, at[i]);
    isDamaged = true;
  });
  const begin = (i) => at[i] + markSize, size = (i) => at[i + 1] - begin(i);
  set(places, 4, begin(0)), set(places + 4, 4, at[1]);
  for (const [i, place, mark] of [[22, places + 8, ofBlocks], [24, places + 16, ofChanged]]) {
    set(place, 4, begin(i));
    if ((file.readUInt32LE(place + 4) & sizeBits) !== size(i)) set(place + 4, 4, size(i) + mark);
  }
  [41, 41, 198, 191, 0].forEach((usual, i) => { // blocks, layers, styles, linetypes, views
    const place = tables + i * tableSize, all = size(2 + 2 * i), entry = file.readUInt16LE(place);
    const isRight = entry * file.readUInt16LE(place + 2) === all, mended = usual || entry;
    if (!isRight && all % mended === 0) set(place, 2, mended), set(place + 2, 2, all / mended);
    if (!isRight && !all) set(place + 2, 2, 0);
    if (all) set(place + 6, 4, begin(2 + 2 * i));
  });
  return isDamaged;
}
