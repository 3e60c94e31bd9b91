// Opening, saving and closing drawings, for the program and its commands alike.
#pragma once
#include "core/text.h"

class KvApDocument;

void newDrawing();
// One that is open already comes to the front. An empty text, or why it can't be opened; then nothing changes.
OdString openDrawing(const OdString& path);
// An empty text, or why it can't be written; then the old file stays. The path becomes that of the drawing.
OdString saveDrawing(KvApDocument* document, const OdString& path);
OdString problemWithDrawingName(const OdString& path);  // what can be told before
bool isChanged(KvApDocument* document);                 // since it was read or saved
void closeDrawings();                                   // without saving
