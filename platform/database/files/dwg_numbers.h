// Numeric codes in .dwg files for object types, kinds of references, code pages and lineweights.
#pragma once
#include <cstdint>
#include <string_view>

// Object types that matter for the structure of the file. dwg_class_table.cpp lists all types.
enum DwgType {
  kBlockType = 4,
  kEndOfBlockType,
  kEndOfPartsType,
  kReferenceType,
  kReferenceArrayType,
  kViewportType = 34,
  kDictionaryType = 42,
  kMultilineText = 44,
  // The records of a table have the type that follows the table's.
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

// Kinds of references.
enum DwgReference { kSoftOwner = 2, kHardOwner, kSoftPointer, kHardPointer };

int numberOfCodePage(std::wstring_view name);
std::wstring_view codePageOfNumber(int number);
int dwgLineWeight(int64_t hundredths);
int hundredthsOfLineWeight(int number);
