// Files of all kinds that a drawing can refer to: chosen in a dialog or typed, and attached as their kind needs.
#pragma once
#include "windows/file_dialog.h"

enum class AttachKind { kDwf, kPdf, kDgn, kAny, kImage };

// Asks until a file is attached or the user gives up. A typed answer that can't be used may lead on to the dialog.
// False when he gave up.
bool chooseAndAttachFile(AttachKind kind, bool inDialog, bool fallsBackToDialog = true);
void attachGivenFile(const OdString& path);  // refused with a message
// In the dialog, which begins with this kind of files and gives back the one that was chosen last.
bool chooseFileToAttach(AttachKind kind, OdString& path, int* filter = nullptr);

constexpr const wchar_t* picturePatterns = L"*.jpg;*.bmp;*.gif;*.jpeg;*.tif;*.tiff;*.tga;*.png;*.pcx";
CNavFilterArray pictureFilters();              // all of them, then each kind
bool isPictureFile(const OdString& path);      // one that can be read
void tellInvalidFile(const OdString& prefix);  // "IMAGE", "PDF" …; nothing: ATTACH itself
