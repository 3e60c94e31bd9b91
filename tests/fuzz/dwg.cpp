// .dwg files of all versions. Since version 2004 they are compressed and have checksums, so changes are made to the
// decompressed sections.
#include <random>

#include "database/database.h"
#include "database/files/drawing_reader.h"
#include "database/files/dwg_input.h"
#include "database/files/dwg_sections_2007.h"
#include "database/files/old_dwg_input.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  const std::string_view file(reinterpret_cast<const char*>(data), size);
  // With -1 the fuzzer does not add the input to its collection.
  if (!file.starts_with("AC")) return -1;
  // The lambda is generic because the two inputs are of different types.
  const auto read = [](auto input) {
    OdDbDatabase drawing(false, true);
    if (input.isReadable()) readDrawing(drawing, input);
  };
  versionOfMark(file) < OdDb::kR14 ? read(OldDwgInput(file)) : read(DwgInput(file));
  return 0;
}

extern "C" size_t LLVMFuzzerMutate(uint8_t* data, size_t size, size_t most);

// Takes the file apart, lets the fuzzer change one section and packs all of them again, so that
// compression and checksums fit the changed content.
extern "C" size_t LLVMFuzzerCustomMutator(uint8_t* data, size_t size, size_t most, unsigned seed) {
  const std::string_view file(reinterpret_cast<const char*>(data), size);
  const OdDb::DwgVersion version = versionOfMark(file.substr(0, 6));
  if (version < OdDb::k2004) return LLVMFuzzerMutate(data, size, most);
  constexpr std::string_view names[] = {"AcDb:Preview",   "AcDb:AcDbObjects", "AcDb:Handles",          "AcDb:Classes",
                                        "AcDb:AuxHeader", "AcDb:Template",    "AcDb:AcDsPrototype_1b", "AcDb:Header"};
  std::vector<DwgSection> sections;
  for (std::string_view name : names) {
    std::string own(version == OdDb::k2007 ? sectionOf2007(file, name) : sectionOf(file, name));
    if (!own.empty()) sections.push_back({name, std::move(own)});
  }
  // A file whose sections cannot be found is changed byte by byte.
  if (sections.empty()) return LLVMFuzzerMutate(data, size, most);
  // Rounds up to a multiple of 0x400 that is always larger than the data: 0x3FF bytes give 0x400,
  // and 0x400 give 0x800.
  sections.front().plainPage = (sections.front().data.size() / 0x400 + 1) * 0x400;
  // The choice depends on the seed alone, so a run can be repeated. The reference changes the
  // section in place.
  std::string& changed = sections[std::minstd_rand(seed)() % sections.size()].data;
  const size_t before = changed.size();
  // Gives the section room to grow by up to 16 bytes; the second resize cuts it to the length the
  // fuzzer returns.
  changed.resize(before + 16);
  changed.resize(LLVMFuzzerMutate(reinterpret_cast<uint8_t*>(changed.data()), before, changed.size()));
  constexpr int codePage = 30;
  const std::string whole =
      version == OdDb::k2007 ? fileOfSections2007(sections, codePage) : fileOfSections(sections, version, codePage);
  // A file longer than the buffer is not cut: nothing is copied and the new size is 0.
  return whole.copy(reinterpret_cast<char*>(data), whole.size() <= most ? whole.size() : 0);
}
