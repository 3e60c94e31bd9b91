// Before very many edges are searched for boundaries, the user is asked.
#pragma once
#include "boundary/loop_finder.h"

class ConfirmLargeSelection final : public BLBuilderListener {
  bool confirmLargeSelection(int count) override;
};
