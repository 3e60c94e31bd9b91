// A line of the package's text ends where one of its own words says so, never within a string of the file: a name could
// hold the end of the drawing, or other objects. Marks stand for such line ends until all is written.
const coded = { "\x1a": "^J", "\x1d": "^M", "\x1e": "", "^": "^ " };
export const hidden = (byte) => (byte === 10 ? 0x1a : byte === 13 ? 0x1d : byte);

// Whether the value is a string that whoever looks for a group would take for its number: it gets another mark. The
// number of its own group stands before it.
export function looksLikeNumber(text, number, value, end) {
  const shortest = 3, longest = 4, isDigit = (byte) => byte >= 48 && byte < 58;
  if (end - value < shortest || end - value > longest || !isDigit(text[end - 1])) return false;
  const group = Number(text.latin1Slice(number, value)), handle = 5;
  const isString = (group > 0 && group < 10 && group !== handle) || (group >= 300 && group < 310) || group >= 1000;
  return isString && /^ *\d+$/.test(text.latin1Slice(value, end));
}

// The package writes rare letters such as emoji as two halves, which aren't UTF-8.
const halves = /\xed[\xa0-\xaf][\x80-\xbf]\xed[\xb0-\xbf][\x80-\xbf]/g;
function joined(found) {
  const [, a, b, , c, d] = Buffer.from(found, "latin1");
  const letter = 0x10000 + ((a & 15) << 16) + ((b & 63) << 10) + ((c & 15) << 6) + (d & 63);
  return Buffer.from(String.fromCodePoint(letter)).latin1Slice();
}

// Gives what writes marks and carets as DXF text has them. A caret may be half of an Asian letter.
export function stringCoder(header) {
  const isAsian = /\r\nAC1(\.|0[01]).*\r\n[^]*\r\n\w*(9[345]\d|1361|GB2312|BIG5|JOHAB)\r\n/i.test(header);
  const special = isAsian ? /[\x81-\xfe][0-\xfe]|[\x1a\x1d\x1e^]/g : /[\x1a\x1d\x1e^]/g;
  return (bytes) => {
    const hasHalves = !isAsian && bytes.includes(0xed);
    if (!hasHalves && !Object.keys(coded).some((mark) => bytes.includes(mark))) return bytes;
    const text = bytes.latin1Slice().replace(special, (found) => coded[found] ?? found);
    return Buffer.from(hasHalves ? text.replace(halves, joined) : text, "latin1");
  };
}

// The package codes some strings itself, and takes letters of others for theirs: it is led past that.
export function withPlainStrings(code) {
  const askIfCoded = Buffer.from("20012d0000450d002002450d01", "hex"), never = Buffer.from("410101", "hex");
  const at = code.indexOf(askIfCoded);
  if (at >= 0) never.copy(code, at + 8);
  return code;
}
