// Container format of .dwg files of version 2007: named sections in pages with error correction.
#pragma once
#include "database/files/paged_file.h"

// Where the data of the first section begin, which has a single uncompressed page.
size_t firstCodedPlace(const std::vector<FilePart>& parts);

// As partOfPages, for coded sections.
std::string partOfCodedPages(std::string_view file, std::string_view name);

std::string codedFile(const std::vector<FilePart>& parts, int codePage);
