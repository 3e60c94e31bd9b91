// Thumbnails of drawing objects for dialogs and lists, zoomed to fit. All return null if there is nothing to show.
//
//   if (HBITMAP picture = previewOf(block, size.cx, size.cy)) item<CStatic>(kPreview).SetBitmap(picture);
//
// For a preview that the user can zoom and rotate, use src/controls/view_control.h.
#pragma once
#include "core/color.h"
#include "core/text.h"
#include "core/wintypes.h"
#include "database/id.h"

class OdDbDatabase;
class OdDbEntity;

constexpr COLORREF kDrawingBackground = 0xFFFFFFFF;  // placeholder for the background colour of the drawing window

HBITMAP previewOf(OdDbObjectId block, int width, int height, COLORREF background = kDrawingBackground);
HBITMAP previewOf(const OdDbEntity& entity, int width, int height, COLORREF background = kDrawingBackground);
HBITMAP previewOf(const OdDbObjectIdArray& objects, int width, int height, COLORREF background = kDrawingBackground);
// Shows the model, or the current layout if the model is empty.
HBITMAP previewOf(const OdDbDatabase& drawing, int width, int height, COLORREF background = kDrawingBackground);
// The picture that a drawing keeps to show itself: all of the layout, or of the model, that the user has before him.
void setThumbnailFromView(OdDbDatabase& drawing);
// That one, without opening the drawing; a picture.
HBITMAP thumbnailOf(const OdString& file, int width, int height);
// Scales the picture down if it is too large; with fillsRoom also up.
HBITMAP fittedPicture(const HBITMAP& picture, int width, int height, bool fillsRoom = false);

// Conversion from and to device-independent bitmaps, the format of thumbnails in drawings and views: header, palette,
// rows from bottom to top. Null if the data are invalid.
HBITMAP pictureFromPacked(const std::vector<uint8_t>& bitmap);
std::vector<uint8_t> packedFromPicture(const struct Pixels& picture);
