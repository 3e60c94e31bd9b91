#pragma once

class KeptObject;

// Whether an object uses true colours, transparency, colour gradients or text backgrounds, which
// version 2004 introduced.
bool hasNewerLooks(const KeptObject& object);
