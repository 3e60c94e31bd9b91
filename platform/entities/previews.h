// Small pictures of drawing objects for dialogs and lists: all of it, fitted. Null when there is nothing to show.
//
//   if (HBITMAP picture = previewOf(block, size.cx, size.cy)) item<CStatic>(kPreview).SetBitmap(picture);
//
// A control that shows objects to look at from nearer and from other sides: src/controls/view_control.h.
#pragma once
#include "core/color.h"
#include "core/text.h"
#include "core/wintypes.h"
#include "database/id.h"

class OdDbDatabase;
class OdDbEntity;

constexpr COLORREF kDrawingBackground = 0xFFFFFFFF;  // that of the drawing window

HBITMAP previewOf(OdDbObjectId block, int width, int height, COLORREF background = kDrawingBackground);
HBITMAP previewOf(const OdDbEntity& entity, int width, int height, COLORREF background = kDrawingBackground);
HBITMAP previewOf(const OdDbObjectIdArray& objects, int width, int height, COLORREF background = kDrawingBackground);
// The model; the current sheet where that is empty.
HBITMAP previewOf(const OdDbDatabase& drawing, int width, int height, COLORREF background = kDrawingBackground);
// The picture that a drawing keeps to show itself: all of the sheet, or of the model, that the user has before him.
void setThumbnailFromView(OdDbDatabase& drawing);
// That one, without opening the drawing; a picture.
HBITMAP thumbnailOf(const OdString& file, int width, int height);
// Made smaller where it has to be, and larger if that is wanted.
HBITMAP fittedPicture(const HBITMAP& picture, int width, int height, bool fillsRoom = false);

// The form in which drawings and views keep their pictures: header, colours, rows from below. Null: not one of these.
HBITMAP pictureFromPacked(const std::vector<uint8_t>& bitmap);
std::vector<uint8_t> packedFromPicture(const struct Pixels& picture);
