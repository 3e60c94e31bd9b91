// Container format of .dwg files of version 2007: as in dwg_sections.h, but the pages have error correction and another
// compression.
#pragma once
#include "database/files/dwg_sections.h"

// Where the data of the first section begin, which has a single uncompressed page.
size_t firstSectionPlace2007(const std::vector<DwgSection>& sections);

// As sectionOf, for version 2007.
RawBytes sectionOf2007(std::string_view file, std::string_view name, SectionFacts* facts = nullptr);

std::string fileOfSections2007(const std::vector<DwgSection>& sections, int codePage);
