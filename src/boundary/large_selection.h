// Asks the user before very many edges are searched for boundaries.
#pragma once
#include "boundary/loop_finder.h"

class ConfirmLargeSelection final : public BLBuilderListener {
  bool confirmLargeSelection(int count) override;
};
