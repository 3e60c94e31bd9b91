// Asks the user once before very many objects are searched for boundaries.
#pragma once
#include "boundary/loop_finder.h"

class ConfirmLargeSelection final : public BLBuilderListener {
  bool confirmLargeSelection(int count) override;
  bool isConfirmed_ = false;
};
