// Extended data that objects keep as values of their own.
#pragma once
#include "database/object.h"

// Takes what belongs to one application out of the list: its name and the items behind it. Empty: there is nothing.
OdResBufList takeApplication(OdResBufList& data, const OdString& application);
