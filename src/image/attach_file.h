// Selects files of all types that a drawing can refer to, and attaches them.
#pragma once
#include "windows/file_dialog.h"

enum class AttachKind { kDwf, kPdf, kDgn, kAny, kImage };

// Repeats until a file was attached or the user cancels; returns false in that case. With `fallsBackToDialog`, the
// dialog opens after an invalid path was typed.
bool chooseAndAttachFile(AttachKind kind, bool inDialog, bool fallsBackToDialog = true);
void attachGivenFile(const OdString& path);  // shows a message on failure
// Opens the file dialog for this type. `filter` is the selected file filter, in and out.
bool chooseFileToAttach(AttachKind kind, OdString& path, int* filter = nullptr);

bool isPictureFile(const OdString& path);  // whether it can be read
// `prefix` is the file type such as "IMAGE" or "PDF", or empty for ATTACH.
void reportInvalidFile(const OdString& prefix);
