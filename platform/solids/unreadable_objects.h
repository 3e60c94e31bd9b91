#pragma once
class OdDbDatabase;

// Reports objects that are invisible because their shape can't be read. They stay in the drawing and its files.
void reportUnreadableObjects(const OdDbDatabase& drawing);
