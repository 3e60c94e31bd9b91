/*
 * Wraps the groups of a text's background in a title and braces and puts them behind the other
 * extended data of the application ACAD, or takes them out again.
 */
#include "database/files/text_background.h"

#include "database/extended_data.h"

static const OdResBuf application(1001, L"ACAD"), title(1000, L"TEXT_BACKGROUND"), begin(1002, L"{"), end(1002, L"}");

OdResBufList withTextBackground(OdResBufList data, const OdResBufList& background) {
  // The entries of the application have to stay together behind its name, so they are taken out
  // and appended as one block.
  OdResBufList own = takeApplication(data, application.text());
  if (own.empty()) own = {application};
  own.insert(own.end(), {title, begin});
  own.insert(own.end(), background.begin(), background.end());
  own.push_back(end);
  data.insert(data.end(), own.begin(), own.end());
  return data;
}

OdResBufList takeTextBackground(OdResBufList& data) {
  OdResBufList taken = takeBetween(data, title, end);
  if (!taken.empty()) taken.erase(taken.begin());  // the brace
  return taken;
}
