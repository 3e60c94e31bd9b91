// Previous views of each viewport, for ZOOM Previous.
#pragma once
#include <optional>

#include "editor/views.h"

void keepView(const ViewState& view);         // adds a view of the current viewport; keeps the last twenty
std::optional<ViewState> takePreviousView();  // removes and returns the most recent one
