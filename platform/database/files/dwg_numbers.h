// Numbers by which .dwg files name types of objects, kinds of references, code pages and lineweights.
#pragma once
#include <cstdint>
#include <string_view>

// The types that the structure of a file depends on. dwg_class_table.cpp lists all.
enum DwgType {
  kBlockType = 4,
  kEndOfBlockType,
  kEndOfPartsType,
  kViewportType = 34,
  kDictionaryType = 42,
  kMultilineText = 44,
  // The type of a table's records is the next one.
  kBlockTable = 48,
  kBlockRecord,
  kLayerTable,
  kLayerRecord,
  kStyleTable,
  kLinetypeTable = 56,
  kViewTable = 60,
  kViewRecord,
  kUcsTable,
  kModelViewTable = 64,
  kApplicationTable = 66,
  kApplicationRecord,
  kDimensionStyleTable,
  kDimensionStyleRecord,
  kViewportTable,
  kViewportRecord,
};

// What a reference means.
enum DwgReference { kSoftOwner = 2, kHardOwner, kSoftPointer, kHardPointer };

int numberOfCodePage(std::wstring_view name);
std::wstring_view codePageOfNumber(int number);
int dwgLineWeight(int64_t hundredths);
int hundredthsOfLineWeight(int number);
