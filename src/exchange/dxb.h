#pragma once
#include <string>

struct DxbContent {
  int objects = 0;
  bool isCutOff = false;  // or something unknown stands there, whose length nobody knows
};
// The objects of a DXB file come into the current space. False: the bytes are no such file.
bool readDxb(std::string bytes, DxbContent& content);
