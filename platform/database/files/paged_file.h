// The outer form of .dwg files of version 2004: named parts in packed pages, with maps that tell where they lie.
#pragma once
#include <string>
#include <vector>

struct FilePart {
  std::string_view name;
  std::string data;
  size_t plainPage = 0;  // size of its pages, which aren't packed then
};

// Other programs look for the picture at a place in the whole file: its part comes first, and its data lie here.
constexpr size_t firstPartPlace = 0x120;

std::string pagedFile(const std::vector<FilePart>& parts, int codePage);
