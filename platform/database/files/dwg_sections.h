// Container format of .dwg files since version 2004: named sections in compressed pages, with maps of their positions.
#pragma once
#include <functional>
#include <string>
#include <vector>

#include "database/filer.h"
#include "database/files/page_compression.h"

struct DwgSection {
  std::string_view name;
  std::string data;
  size_t plainPage = 0;  // page size if the section is uncompressed, otherwise 0
  uint32_t hash = 0;     // of its name in version 2007, unless this program writes such sections itself
};

// Other programs expect the thumbnail at an absolute offset: its section comes first, with its data at this offset.
constexpr size_t firstSectionPlace = 0x120;

constexpr std::string_view sectionOfMacros = "AcDb:VBAProject";

using PlaceOfSection = std::function<size_t(std::string_view name)>;  // where its data begin, otherwise 0
std::string startOfFile(OdDb::DwgVersion version, int codePage, const PlaceOfSection& placeOf);

constexpr size_t largestSection(std::string_view file) {
  return 100 * file.size();
}  // damaged files may state any size
// Returns a section of a file that another program may have written. It is shorter or empty if it is damaged.
struct SectionFacts {
  int pages = 0, damagedPages = 0;  // of all sections read with it; damaged: with wrong checksums
  size_t plainPage = 0;             // of the last one: see DwgSection
  uint32_t hash = 0;
};
RawBytes sectionOf(std::string_view file, std::string_view name, SectionFacts* facts = nullptr);

std::string fileOfSections(const std::vector<DwgSection>& sections, OdDb::DwgVersion version, int codePage);
