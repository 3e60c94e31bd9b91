// Extended data that objects keep as values of their own.
#pragma once
#include "database/object.h"

// Take all of a kind out of the list: what stayed would count when the file is read again. Empty: there is nothing.
// The name of an application and the items behind it. The last ones count.
OdResBufList takeApplication(OdResBufList& data, const OdString& application);
// What stands between two marks. The first ones count.
OdResBufList takeBetween(OdResBufList& data, const OdResBuf& begin, const OdResBuf& end);

// What goes on to an object of another class: below "ACAD" each class finds its own values.
OdResBufList dataForOtherClass(OdResBufList data);
