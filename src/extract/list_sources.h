// The drawings that a table was extracted from. The table notes what they held then: another version is told, whenever
// it was saved and by whose clock.
#pragma once

class OdDbTable;
struct EattextSheetData;

void noteListSources(OdDbTable& table, const EattextSheetData& data);
