// Encodes single objects for standard .dwg files. Their values are those of DXF, but in a fixed
// order without group numbers.
#pragma once
#include "core/color.h"
#include "database/files/bit_output.h"
#include "database/files/dwg_index.h"
#include "database/files/dwg_numbers.h"

constexpr std::string_view multileaderMark = "ACAD_MLEADERVER";  // application of the data at their styles

// The streams of an object, of the header or of the classes. Since 2007 texts and references follow all other data.
class DwgStreams {
 public:
  explicit DwgStreams(const DwgIndex& drawing) : drawing(drawing) {}
  const DwgIndex& drawing;
  BitOutput data, references;

  void text(std::string_view utf8);
  // `exact`: 0xRRGGBB, or -1. `name`: such as "BOOK$colour". Before version 2004 only the index is written.
  void color(int64_t index, int64_t exact = -1, std::string_view name = {});
  void newColor(int64_t index, int64_t exact, std::string_view name = {});  // in the form of 2004 in any version
  void newColor(OdCmEntityColor color, std::string_view name = {});
  void appendTexts(const BitOutput& texts) { texts_.append(texts); }
  void append(const DwgStreams& part);
  // The whole content. Its size without the references is filled in at `sizeAt`, if that isn't 0.
  const BitOutput& joined(size_t sizeAt);

 private:
  BitOutput texts_;
};

// An object while it is being encoded.
struct DwgObject : DwgStreams {
  DwgObject(const DwgIndex& drawing, const BufferedObject& from) : DwgStreams(drawing), from(from) {}
  const BufferedObject& from;

  void reference(DwgReference kind, uint64_t handle) { references.handle(kind, drawing.isHeld(handle) ? handle : 0); }
  void contents(const std::vector<uint64_t>& entities);
  void embedded(const BufferedObject& entity);  // without a handle of its own
};

// An encoded object, preceded by its size and followed by its checksum. Sets `isCut` if the format can't hold all of
// it.
std::string dwgObject(const DwgIndex& drawing, const BufferedObject& object, bool& isCut);
void writeDwgSize(BitOutput& out, size_t size);  // which precedes it, in bytes
