#include "database/files/groups_in_data.h"

#include "database/extended_data.h"

static const OdResBuf application(1001, L"ACAD"), begin(1002, L"{"), end(1002, L"}");

OdResBufList withNewerGroups(OdResBufList data, const wchar_t* title, const OdResBufList& groups) {
  OdResBufList own = takeApplication(data, application.text());
  if (own.empty()) own = {application};
  own.insert(own.end(), {{1000, title}, begin});
  own.insert(own.end(), groups.begin(), groups.end());
  own.push_back(end);
  data.insert(data.end(), own.begin(), own.end());
  return data;
}

OdResBufList takeNewerGroups(OdResBufList& data, const wchar_t* title) {
  OdResBufList taken = takeBetween(data, {1000, title}, end);
  if (!taken.empty()) taken.erase(taken.begin());  // removes the opening brace
  return taken;
}
