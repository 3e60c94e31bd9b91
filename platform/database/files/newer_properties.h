#pragma once

class BufferedObject;

// Whether an object uses true colours, transparency, colour gradients or text backgrounds, which
// version 2004 introduced.
bool usesNewerProperties(const BufferedObject& object);
