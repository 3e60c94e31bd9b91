#pragma once

class KeptObject;

// Exact colors, transparency, color gradients, backgrounds of texts: version 2000 lacks them, 2004 holds them.
bool hasNewerLooks(const KeptObject& object);
