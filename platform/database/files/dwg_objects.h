// Encodes single objects for .dwg files: the values of their DXF groups, in a fixed order and without group codes.
#pragma once
#include "core/color.h"
#include "database/files/bit_output.h"
#include "database/files/dwg_index.h"
#include "database/files/dwg_numbers.h"

constexpr std::string_view multileaderMark =
    "ACAD_MLEADERVER";  // application of extended data that marks multileader styles

// Output streams for an object, the header or the classes. Since version 2007 texts, too, have a stream of their own.
// All are joined at the end: data, texts, references.
class DwgStreams {
 public:
  explicit DwgStreams(const DwgIndex& drawing) : drawing(drawing) {}
  const DwgIndex& drawing;
  BitOutput data, references;

  void text(std::string_view utf8);
  // `exact`: 0xRRGGBB, or -1. `name`: for example "BOOK$colour". Before version 2004 only the index is written.
  void color(int64_t index, int64_t exact = -1, std::string_view name = {});
  void newColor(int64_t index, int64_t exact,
                std::string_view name = {});  // in any version, uses the form of version 2004
  void newColor(OdCmEntityColor color, std::string_view name = {});
  void appendTexts(const BitOutput& texts) { texts_.append(texts); }
  void append(const DwgStreams& part);
  // Joins the streams. Writes the size without the references at `sizeAt`, unless that is 0.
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
  void embedded(const BufferedObject& entity);  // an entity stored within this one, without a handle
};

// An encoded object, preceded by its size and followed by its checksum. Sets `isCut` if the format can't hold all of
// it.
std::string dwgObject(const DwgIndex& drawing, const BufferedObject& object, bool& isCut);
void writeDwgSize(BitOutput& out, size_t size);  // size in bytes, as written before an encoded object
