// Extracts parts of extended data (XDATA) that objects store as ordinary members.
#pragma once
#include "database/object.h"

// Removes the data of an application from the list and returns its last occurrence, starting with the name; empty if
// there is none. All occurrences are removed, since remaining ones would be read again from the next file.
OdResBufList takeApplication(OdResBufList& data, const OdString& application);
// Removes what is between two markers and returns the first occurrence.
OdResBufList takeBetween(OdResBufList& data, const OdResBuf& begin, const OdResBuf& end);

// The data that stays valid when an object is replaced by one of another class. Data of the application
// "ACAD" depends on the class.
OdResBufList dataForOtherClass(OdResBufList data);
