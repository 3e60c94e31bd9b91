// The small picture that a drawing file shows of itself.
#pragma once

class OdDbDatabase;

void setThumbnailFromView(OdDbDatabase& drawing);  // in the proportions of the current view
