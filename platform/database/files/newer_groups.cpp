#include "database/files/newer_groups.h"

std::span<const NewerGroups> newerGroups() {
  using namespace OdDb;
  static const NewerGroups all[] = {
      {L"AcDbEntity", kR14, {48, 60}},
      {L"AcDbEntity", k2000, {370}},
      {L"AcDbEntity", k2004, {420, 430, 440}},
      {L"AcDbEntity", k2007, {284, 347, 348, 380, 390}},
      {L"AcDbLayerTableRecord", k2000, {290, 370, 390}},
      {L"AcDbLayerTableRecord", k2004, {420, 430, 440}},
      {L"AcDbLayerTableRecord", k2007, {347, 348}},
      {L"AcDbBlockTableRecord", k2007, {70, 280, 281}},
      {L"AcDbAttributeDefinition", k2010, {280}, k2007},
      {L"AcDbAttribute", k2010, {280}, k2007},
      {L"AcDbAttributeDefinition", k2018, {71, 72}},
      {L"AcDbAttribute", k2018, {71, 72}},
      {L"AcDbDimension", k2000, {71, 72, 41, 42, 73, 74, 75}},
      {L"AcDbDimension", k2010, {280}},
      {L"AcDbDimStyleTableRecord", kR14, {271, 272, 273, 274, 275, 280, 281, 282, 283, 284, 285, 286, 288, 340}},
      {L"AcDbDimStyleTableRecord", k2000, {148, 79, 90, 179, 276, 277, 278, 279, 289, 342, 343, 344, 341, 371, 372}},
      {L"AcDbDimStyleTableRecord", k2007, {49, 50, 69, -70, 290, 295, 296, 297, 298, 345, 346, 347}},
      {L"AcDbDimStyleTableRecord", k2010, {294}},
      {L"AcDbMLeader", k2010, {271, 272, 273}},
      {L"AcDbMLeader", k2013, {295}},
      {L"AcDbMText", k2007, {46, 45, 90, 63, 421, 431, 441}, k2004},
      {L"AcDbModelerGeometry", k2013, {290, 2}},
      {L"AcDbRasterImage", k2010, {290}},
      {L"AcDbWipeout", k2010, {290}},
      {L"AcDbViewTableRecord", k2000, {281, 110, 111, 112, 79, 146, 345, 346}},
      {L"AcDbViewTableRecord", k2007, {73, 332, 334, 348}},
      {L"AcDbViewTableRecord", k2010, {361}},
      {L"AcDbViewport", k2004, {170}},
      {L"AcDbViewport", k2007, {61, 332, 333, 348, 292, 282, 141, 142, 63, 421, 431, 361, 335, 343, 344, 91}},
      {L"AcDbViewportTableRecord", k2000, {281, 65, 110, 111, 112, 345, 346, 79, 146, 60, 141, 142, 63, 421, 431}},
      {L"AcDbViewportTableRecord", k2007, {1, 170, 61, 332, 333, 348, 292, 282, 361}},
  };
  return all;
}
