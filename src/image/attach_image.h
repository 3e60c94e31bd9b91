// Picture files become images of the drawing, for the commands and dialogs that attach them.
#pragma once
#include "app/remembered.h"
#include "controls/attach_dialog.h"
#include "database/id.h"

struct ImageAttachRequest {
  OdString name, path, savedPath;      // of the definition, of the file, and as the drawing keeps it
  TypedPlacement placement;            // the rest is asked for
  OdGeVector3d worldSide, worldUpper;  // of a world file, UCS: the whole width and height
};
// The definition joins the drawing with its first image, not before. A definition of that name is used as it is.
HostStatus createAttachedImage(const ImageAttachRequest& request);

constexpr Remembered<OdString> lastImagePath{L"Image_LastPath"}, lastImageName{L"Image_LastName"};

OdDbObjectId imageDefinitionNamed(const OdString& name);
// The name of the file, with a number after it when another file has that name already. A file that the drawing knows
// keeps the name that it has there.
OdString imageNameFor(const OdString& path);
bool askImageName(const OdString& name, const OdString& path);  // whether that other name will do; silent for its own

// Through the dialog. False when the file is no picture.
bool attachImageFile(const OdString& path);
