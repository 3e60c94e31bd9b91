// Attaches image files to the drawing; used by commands and dialogs.
#pragma once
#include "app/remembered.h"
#include "controls/attach_dialog.h"
#include "database/id.h"

struct ImageAttachRequest {
  OdString name, path, savedPath;      // name of the definition, path of the file, and path to store in the drawing
  TypedPlacement placement;            // the user is asked for missing values
  OdGeVector3d worldSide, worldUpper;  // width and height vectors from a world file, in WCS; zero if there is none
};
// Adds the definition together with the first image, so that nothing remains if the user cancels. Reuses an existing
// definition of that name.
HostStatus createAttachedImage(const ImageAttachRequest& request);

constexpr Remembered<OdString> lastImagePath{L"Image_LastPath"}, lastImageName{L"Image_LastName"};

OdDbObjectId imageDefinitionNamed(const OdString& name);
// Returns the existing name if the drawing refers to this file already. Otherwise returns the file name, with a number
// if another image has that name.
OdString imageNameFor(const OdString& path);
// Asks the user to accept a name that differs from the file name.
bool askImageName(const OdString& name, const OdString& path);

// Opens the Attach Image dialog. Returns false if the file isn't an image.
bool attachImageFile(const OdString& path);
