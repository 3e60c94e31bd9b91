#pragma once
#include <string>

#include "database/id.h"

struct DxbContent {
  OdDbObjectIdArray objects;
  int leftOut = 0;        // lines that go on in space
  bool isCutOff = false;  // or something unknown stands there, whose length nobody knows
};
// The objects of a DXB file come into the current space. False: the bytes are no such file.
bool readDxb(std::string bytes, DxbContent& content);
