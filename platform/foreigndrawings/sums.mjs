// The package doesn't look at the sums of a file: where a part of it is damaged, objects get lost without a word.
const most = 1 << 16, prime = 65521;

function sumOf(bytes) {
  let low = 0, high = 0;
  for (let at = 0; at < bytes.length; low %= prime, high %= prime) {
    for (const end = Math.min(at + most, bytes.length); at < end; ++at) high += low += bytes[at];
  }
  return high * most + low;
}

// How many pages of a drawing since release 2004 are damaged. Where no sum is right, its program writes none.
export function countDamagedPages(file) {
  const begin = 0x100, headSize = 32, mask = 0x4164536b, ofData = 0x4163043b;
  let count = 0, damaged = 0;
  for (let at = begin; at + headSize <= file.length; at += headSize) {
    const field = (i) => (file.readUInt32LE(at + 4 * i) ^ mask ^ at) >>> 0;
    if (field(0) !== ofData) continue;
    const packed = file.subarray(at + headSize, at + headSize + field(2));
    if (sumOf(packed) !== field(7)) ++damaged;
    ++count;
  }
  return damaged < count ? damaged : 0;
}
