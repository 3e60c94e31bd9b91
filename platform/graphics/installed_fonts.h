// Finds installed fonts by typeface or file name.
#pragma once
#include "graphics/font.h"

// Only reads installed fonts and copies of these. All others came with a drawing and aren't trusted: see
// graphics/untrusted_font.h.
std::shared_ptr<const OdFont> readTrueTypeFile(const OdString& path);
// Null unless exactly this face is installed.
std::shared_ptr<const OdFont> installedFont(std::wstring_view typeface, bool bold, bool italic);
// The most similar installed face.
std::shared_ptr<const OdFont> similarFont(std::wstring_view typeface, bool bold, bool italic);
// Full path of the face's file; empty if not installed.
OdString installedFaceFile(std::wstring_view typeface, bool bold, bool italic);
// Full path of the installed font file with this name; empty if there is none.
OdString installedFile(std::wstring_view fileName);
// Installed faces sorted by family. A family with several names is listed under each of them.
struct InstalledFace {
  OdString family, style, file;  // "DejaVu Sans", "Bold Oblique", "DejaVuSans-BoldOblique.ttf"
  bool bold = false, italic = false, isChinese = false;
};
std::vector<InstalledFace> installedFaces();
