#include "tables/data_link.h"

#include "core/calendar.h"
#include "core/path.h"
#include "core/wintypes.h"
#include "database/database.h"
#include "database/dictionary.h"
#include "database/stored_values.h"

ODRX_DEFINE(OdDbDataLink, OdDbObject, L"DATALINK", L"ObjectDBX Classes", 1152)

OdString OdDbDataLink::getName() const { return nameOfObject(objectId()); }

OdResult OdDbDataLink::setName(const OdString& name) {
  auto links = open<OdDbDictionary>(ownerId(), OdDb::kForWrite);
  if (!links || name.empty()) return eInvalidInput;
  return getName() == name ? eOk : links->setName(getName(), name);
}

void OdDbDataLink::setConnectionString(const OdString& connection) {
  change(connection_, connection);
  change(tip_, tipNamingFile());
}

// Writes only the file name into the third line of the tool tip, as the link itself does: a full path would reveal
// where the drawing is or was stored.
OdString OdDbDataLink::tipNamingFile() const {
  const size_t second = tip_.find(L'\n'), third = second == tip_.npos ? second : tip_.find(L'\n', second + 1);
  if (third == tip_.npos) return tip_;
  const size_t end = std::min(tip_.find(L'\n', third + 1), tip_.size());
  return tip_.left(third + 1) + sourceFileName() + tip_.substr(end);
}

OdString OdDbDataLink::sourceFileName() const { return isOf(kExtraction) ? connection_ : linkedFile(connection_); }

OdResult OdDbDataLink::setSourceFileName(const OdString& path) {
  setConnectionString(path + part());
  return eOk;
}

template <class Self, class Row>
void OdDbDataLink::storedValues(Self& s, int (&time)[7], const Row& row) {
  row(1, s.adapter_);
  row(300, s.description_);
  row(301, s.tip_);
  row(302, s.connection_);
  row(90, s.option_);
  row(91, s.updateOption_);
  row.derived(92, 1);
  for (int i = 0; i < 7; ++i) row(170 + i, time[i]);
}

OdResult OdDbDataLink::dxfOutFields(OdDbDxfFiler& filer) const {
  if (OdResult result = OdDbObject::dxfOutFields(filer)) return result;
  filer.wrSubclassMarker(L"AcDbDataLink");
  SYSTEMTIME time{};
  if (updated_.days > 0) updated_.getTime(time);
  int parts[] = {time.wYear, time.wMonth, time.wDay, time.wHour, time.wMinute, time.wSecond, time.wMilliseconds};
  storedValues(*this, parts, WriteRow{filer});
  if (!more_.empty()) {
    filer.wrResBufs(more_);
    return eOk;
  }
  filer.wrResBufs({{177, 1}, {93, 0}, {304, L""}, {94, 0}, {360, ads_name{}}, {305, L"CUSTOMDATA"}});
  filer.wrResBufs({{1, L"DATAMAP_BEGIN"}, {90, 0}, {309, L"DATAMAP_END"}});
  return eOk;
}

OdResult OdDbDataLink::dxfInFields(OdDbDxfFiler& filer) {
  if (OdResult result = OdDbObject::dxfInFields(filer)) return result;
  if (!filer.atSubclassData(L"AcDbDataLink")) return eBadDxfSequence;
  more_.clear();
  int parts[7] = {};
  while (int group = filer.nextItem()) {
    if (!more_.empty() || group == 177)
      filer.rdResBufs(more_);
    else
      storedValues(*this, parts, ReadRow{filer, group});
  }
  tip_ = tipNamingFile();
  const double seconds = parts[5] + parts[6] / 1000.0;
  updated_ = parts[0] > 0 ? calendarDate(parts[0], parts[1], parts[2], parts[3], parts[4], seconds) : OdDbDate();
  return eOk;
}

OdString linkedFile(const OdString& connection) {
  const size_t separator = connection.find_last_of(L"\\/"), name = separator == connection.npos ? 0 : separator + 1;
  const size_t first = connection.find(L'!', name);
  for (size_t at = first; at != connection.npos; at = connection.find(L'!', at + 1)) {
    const OdString file = connection.substr(0, at);
    for (const wchar_t* extension : {L".xls", L".xlsx", L".xlsm", L".csv"})
      if (equalNoCase(fileExtension(file), extension)) return file;
  }
  return connection.substr(0, first);
}
