/*
 * Writes references by name where the target is a named record, and leaves unnamed targets,
 * including names that start with an asterisk, to describeUnnamed().
 */
#include "database/description_filer.h"

#include "database/symbol_tables.h"

void DescriptionFiler::describeData(const OdResBufList& extendedData) {
  bool isNote = false;  // within notes of this program
  for (const OdResBuf& item : extendedData) {
    // Group 1001 starts the data of an application, so isNote holds until the next 1001.
    if (item.type == 1001) isNote = item.text().starts_with(L"TARN_");
    if (!isNote) wrResBufs({item});
  }
}

void DescriptionFiler::writeName(int group, OdDbObjectId id) {
  const OdString name = nameOfObject(id);
  name.starts_with(L'*') ? describeUnnamed(id) : writeString(group, name);
}

void DescriptionFiler::writeObjectId(int group, OdDbObjectId id) {
  const Reference kind = referenceOfGroup(group);
  // Null ids and soft pointers are left out of the description.
  if (!id || kind == Reference::kNone || kind == Reference::kSoftPointer) return;
  const auto record = open<OdDbSymbolTableRecord>(id);
  record ? writeName(group, id) : describeUnnamed(id);
}
